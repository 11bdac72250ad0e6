-- What a studio sells: packages of sessions or of months, and the orders of its trainees.

create table if not exists studio_packages (
  id          bigint generated always as identity primary key,
  owner_email text not null,
  name        text not null,
  kind        text not null check (kind in ('sessions', 'period')),
  sessions    int default 0,                      -- of a punch card
  months      int default 0,                      -- of a coaching period
  price       int default 0,                      -- shekels
  active      boolean default true,
  created_at  timestamptz not null default now()
);
create index if not exists idx_studio_packages_owner on studio_packages (owner_email);
alter table studio_packages enable row level security;
call private.people_write('studio_packages');

-- An order keeps the package as it was when it was ordered.
create table if not exists studio_package_orders (
  id           bigint generated always as identity primary key,
  owner_email  text not null,
  client_email text not null,
  package_id   bigint,
  name         text,
  kind         text,
  sessions     int default 0,
  months       int default 0,
  price        int default 0,
  status       text not null default 'requested', -- requested, active, rejected
  applied      boolean not null default false,    -- the package was added to the trainee's row
  created_at   timestamptz not null default now(),
  approved_at  timestamptz
);
create index if not exists idx_package_orders_owner on studio_package_orders (owner_email, status);
create index if not exists idx_package_orders_client on studio_package_orders (client_email);
alter table studio_package_orders enable row level security;
call private.people_write('studio_package_orders');

drop policy if exists sp_sel on studio_packages;
create policy sp_sel on studio_packages for select to signed_in using (
  owner_email in (select my_studios()) or (select is_admin()));

drop policy if exists sp_all on studio_packages;
create policy sp_all on studio_packages for all to signed_in using (
  owner_email = (select caller_email()) or (select is_admin()));

/* A trainee asks for a package of his studio; what it holds and costs stands in the catalogue. */
create or replace function fn_studio_order() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  if current_user <> 'signed_in'
    or new.client_email is distinct from caller_email() or new.owner_email = caller_email() then
    return new;
  end if;
  select owner_email, name, kind, sessions, months, price
  into new.owner_email, new.name, new.kind, new.sessions, new.months, new.price
  from studio_packages where id = new.package_id and active;
  new.applied := false;
  new.approved_at := null;
  return new;
end $$;

drop trigger if exists trg_studio_order on studio_package_orders;
create trigger trg_studio_order before insert on studio_package_orders
  for each row execute function fn_studio_order();

drop policy if exists spo_sel on studio_package_orders;
create policy spo_sel on studio_package_orders for select to signed_in using (
  client_email = (select caller_email()) or owner_email = (select caller_email()) or (select is_admin()));

drop policy if exists spo_ins on studio_package_orders;
create policy spo_ins on studio_package_orders for insert to signed_in with check (
  client_email = (select caller_email()) and owner_email = (select my_studio()) and status = 'requested'
  or owner_email = (select caller_email()) and client_email in (select my_studio_members())
  or (select is_admin()));

drop policy if exists spo_upd on studio_package_orders;
create policy spo_upd on studio_package_orders for update to signed_in using (
  owner_email = (select caller_email()) or (select is_admin()));

drop policy if exists spo_del on studio_package_orders;
create policy spo_del on studio_package_orders for delete to signed_in using (
  owner_email = (select caller_email()) or (select is_admin()));
