-- The shop: its products, its orders, and the presenters who earn a share of the orders that they bring.

-- Only the owner can read this table. Everybody else sees the visible products through shop_catalogue,
-- without their cost.
create table if not exists shop_products (
  id          bigint generated always as identity primary key,
  name        text not null,
  category    text,
  description text,
  spec        text,                              -- dose, quantity or strength
  price       numeric(10,2),                     -- empty: given on request
  was_price   numeric(10,2),                     -- the earlier price, shown struck through
  cost        numeric(10,2),                     -- what one unit costs the shop
  image_url   text,
  tag         text,
  in_stock    boolean not null default true,
  visible     boolean not null default true,     -- false: a draft
  sort_order  int not null default 0,
  created_at  timestamptz not null default now(),
  updated_at  timestamptz not null default now(),
  entry       uuid
);
create index if not exists idx_shop_products_visible on shop_products (visible, sort_order);
create unique index if not exists idx_shop_products_once on shop_products (entry);
call private.people_write('shop_products');

create policy shop_owner_all on shop_products for all to signed_in using ((select is_admin()));

create or replace function shop_catalogue() returns table (
  id bigint, name text, category text, description text, spec text, price numeric, was_price numeric, image_url text,
  tag text, in_stock boolean
)
language sql stable security definer set search_path = public, pg_temp as $$
  select p.id, p.name, p.category, p.description, p.spec, p.price, p.was_price, p.image_url, p.tag, p.in_stock
  from shop_products p where p.visible order by p.sort_order, p.id
$$;
grant execute on function shop_catalogue() to guest, signed_in;

create or replace function fn_shop_touch() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

create or replace trigger trg_shop_touch before update on shop_products
  for each row execute function fn_shop_touch();

-- People who earn a percentage of each deal that they bring. They need no account here.
create table if not exists presenters (
  id         bigint generated always as identity primary key,
  name       text not null,
  phone      text,
  markets    text not null default 'shop',       -- app, shop, both
  pct        numeric(6,2) not null default 0,
  active     boolean not null default true,
  note       text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  entry      uuid
);
create index if not exists idx_presenters_active on presenters (active, markets);
create unique index if not exists idx_presenters_once on presenters (entry);
call private.people_write('presenters');

create policy presenters_owner_all on presenters for all to signed_in using ((select is_admin()));

create or replace function fn_presenters_touch() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

create or replace trigger trg_presenters_touch before update on presenters
  for each row execute function fn_presenters_touch();

-- Orders, which customers place step by step in a chat with a bot. They hold names, phone numbers and addresses, so only
-- the platform's owner can read them. The bot writes with the server key.
create table if not exists shop_orders (
  id                bigint generated always as identity primary key,
  tg_chat_id        bigint not null,
  tg_username       text,
  tg_name           text,

  -- copied from the product and the presenter at the sale, so that later changes of either don't alter the order
  product_id        bigint,
  product_name      text,
  product_price     numeric(10,2),
  product_cost      numeric(10,2),
  qty               int not null default 1,
  presenter_id      bigint,
  presenter_email   text,
  presenter_name    text,
  commission_pct    numeric(6,2),
  commission_amount numeric(12,2),

  customer_name     text,
  customer_phone    text,
  address           text,
  payment_method    text,

  status            text not null default 'draft',       -- draft, submitted, paid, shipped, cancelled
  step              text not null default 'referrer',    -- referrer, details, payment, confirm, done
  note              text,
  created_at        timestamptz not null default now(),
  updated_at        timestamptz not null default now(),
  submitted_at      timestamptz,
  is_price_asked    boolean not null default false       -- the shop gives the price on request: the owner enters it
);
create index if not exists idx_shop_orders_chat on shop_orders (tg_chat_id, status);
create index if not exists idx_shop_orders_status on shop_orders (status, created_at desc);
create index if not exists idx_shop_orders_presenter_email on shop_orders (presenter_email, submitted_at desc);
create index if not exists idx_shop_orders_presenter on shop_orders (presenter_id, submitted_at desc);
call private.people_write('shop_orders');

-- The bot's procedures. A chat has at most one draft order.

/* Starts an order and cancels the chat's earlier draft. Returns null if the product isn't available. */
create or replace function begin_order(p_chat bigint, p_username text, p_name text, p_product text) returns shop_orders
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  product shop_products;
  started shop_orders;
begin
  select * into product from shop_products where id = p_product::bigint and visible and in_stock;
  if not found then return null; end if;
  perform pg_advisory_xact_lock(hashtextextended('order of chat ' || p_chat, 0));
  update shop_orders set status = 'cancelled', note = 'הוחלף בהזמנה חדשה' where tg_chat_id = p_chat and status = 'draft';
  insert into shop_orders
    (tg_chat_id, tg_username, tg_name, product_id, product_name, product_price, product_cost, is_price_asked)
  values (p_chat, p_username, p_name, product.id, product.name, product.price, product.cost, product.price is null)
  returning * into started;
  return started;
end $$;

/* Returns what a presenter with this percentage earns from an order's profit. */
create or replace function private.commission(o shop_orders, pct numeric) returns numeric
language sql immutable as $$
  select round(greatest(0, coalesce(o.product_price, 0) - coalesce(o.product_cost, 0)) * coalesce(o.qty, 1) * pct / 100, 2)
$$;

/* The commission follows a price that the owner enters. */
create or replace function private.follow_price() returns trigger language plpgsql as
$$ begin new.commission_amount := private.commission(new, new.commission_pct); return new; end $$;
grant execute on function private.commission(shop_orders, numeric) to signed_in, server;

create or replace trigger trg_follow_price before update of product_price on shop_orders
  for each row when (new.product_price is distinct from old.product_price and new.commission_pct is not null)
  execute function private.follow_price();

/* Stores which presenter brought the buyer, with their current share of the profit, and moves on to the details.
   Stores no presenter if there was none or if they no longer work for the shop. Returns null if the order is no
   longer a draft. */
create or replace function choose_presenter(p_order bigint, p_presenter bigint default null) returns shop_orders
language sql security definer set search_path = public, pg_temp as $$
  update shop_orders o set
    presenter_id = presenter.id, presenter_name = presenter.name, commission_pct = presenter.pct,
    commission_amount = private.commission(o, presenter.pct),
    step = 'details'
  from (select p_presenter as id) chosen
  left join presenters presenter on presenter.id = chosen.id and active and markets in ('shop', 'both')
  where o.id = p_order and status = 'draft' returning o.*
$$;
grant execute on function begin_order(bigint, text, text, text), choose_presenter(bigint, bigint) to server;

-- The chat service resends a message that gets no quick answer. This table keeps the bot from handling it twice.
create table if not exists tg_updates (
  update_id bigint primary key,
  seen_at   timestamptz not null default now()
);
call private.people_write('tg_updates');

create policy orders_owner_all on shop_orders for all to signed_in using ((select is_admin()));

create policy updates_owner_all on tg_updates for all to signed_in using ((select is_admin()));

create or replace function fn_orders_touch() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

create or replace trigger trg_orders_touch before update on shop_orders
  for each row execute function fn_orders_touch();

-- What each presenter earned, and what each product brought in. An order counts when the owner has confirmed its
-- payment; submitted orders are listed as pending. Both views use the reader's rights, so only the owner gets rows.
create or replace view v_presenter_commissions with (security_invoker = true) as
select
  o.presenter_id,
  coalesce(max(p.name), max(o.presenter_name)) as presenter_name,
  max(p.markets) as markets,
  max(p.pct) as current_pct,
  count(*) filter (where paid) as orders,
  coalesce(sum(o.product_price * o.qty) filter (where paid), 0) as gross,
  coalesce(sum((o.product_price - coalesce(o.product_cost, 0)) * o.qty) filter (where paid), 0) as profit,
  coalesce(sum(o.commission_amount) filter (where paid), 0) as commission,
  count(*) filter (where o.status = 'submitted') as pending_orders,
  coalesce(sum(o.commission_amount) filter (where o.status = 'submitted'), 0) as pending_commission
from shop_orders o
left join presenters p on p.id = o.presenter_id
cross join lateral (select o.status in ('paid', 'shipped')) as confirmed (paid)
where o.presenter_id is not null and o.status <> 'cancelled'
group by o.presenter_id;

create or replace view v_product_profit with (security_invoker = true) as
select
  product_id,
  max(product_name) as product_name,
  count(*) as orders,
  sum(qty) as units,
  sum(coalesce(product_price, 0) * qty) as revenue,
  sum(coalesce(product_cost, 0) * qty) as cost,
  sum((coalesce(product_price, 0) - coalesce(product_cost, 0)) * qty) as profit,
  sum(coalesce(commission_amount, 0)) as commissions,
  bool_or(product_cost is null) as missing_cost
from shop_orders
where status in ('paid', 'shipped')
group by product_id;
