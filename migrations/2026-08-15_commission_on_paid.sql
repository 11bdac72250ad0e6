-- What each presenter earned and what each product brought in. Only orders whose payment the owner
-- confirmed count; submitted ones stand beside them as pending.
--
-- Both views read with the reader's own rights, so whoever may not read the orders gets no rows.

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

revoke all on v_presenter_commissions, v_product_profit from public, guest;
