-- Returns all money matters of one trainee in one request, for the trainee's card, and sums over many for the list and the
-- reports.
-- The caller gets only what they may read: a deputy gets the payment schedule and their own share.

/* Returns the split that the trainee's next receipt will carry, for the trainee's coach and deputies. */
create or replace function next_split(p_client text) returns bigint
language sql stable security definer set search_path = public, pg_temp as $$
  select s.id from clients c, private.split_on_receipts(c.email, c.coach_email) s
  where c.email = p_client and (c.coach_email = as_coach() or is_deputy_client(c.email) or is_admin())
$$;

/* Returns these splits for all trainees of the caller. */
create or replace function next_splits() returns setof coaching_splits
language sql stable security definer set search_path = public, pg_temp as $$
  select s.* from clients c, private.split_on_receipts(c.email, c.coach_email) s where c.coach_email = as_coach()
$$;

/* Returns the shares to expect when the trainees renew, for their coach and for the deputies, with the price that each
   trainee pays per month. If several deputies have a share, only that on the next receipt counts. `is_agreed` is false if
   none counts before the deputy agrees. */
create or replace function expected_shares() returns table (
  client_email text, client_name text, price numeric, deputy_pct numeric, collector text, is_agreed boolean
)
language sql stable security definer set search_path = public, pg_temp as $$
  select c.email, private.shown_name(c.name, c.email), private.monthly_price(c),
    coalesce(next.deputy_pct, s.deputy_pct), coalesce(next.collector, s.collector), next.id is not null
  from coaching_splits s join clients c on (c.email, c.coach_email) = (s.client_email, s.senior_email)
  left join lateral private.split_on_receipts(c.email, c.coach_email) next on true
  where s.active and private.has_period(c)
    and (c.coach_email = as_coach() or s.deputy_email = caller_email() and c.email in (select deputy_trainees()))
    and s.id = coalesce(next.id, s.id)
  order by 2, 1
$$;
grant execute on function expected_shares() to signed_in;

/* Returns what each of these trainees owes the caller, and what their open months add up to, without those who owe nothing
   and have no credit. The platform's owner and the server may ask for any coach. */
create or replace function client_debts(p_clients text[], p_coach text default as_coach())
returns table (client_email text, balance numeric, open_months numeric)
language sql stable security definer set search_path = public, pg_temp as $$
  select client_email, balance, open_months from private.accounts(p_clients)
  where coach_email = p_coach and (balance <> 0 or open_months > 0)
    and (p_coach = as_coach() or is_admin() or current_setting('role') = 'server')
$$;

/* Returns the caller's accounts with their coach and with earlier ones, but not with those that a borrowed key hides.
   An earlier coach in whose studio they still train stays.
   `has_left`: the coach doesn't work here any more, so nobody could record what the caller pays them. */
create or replace function own_debts() returns table (
  coach_email text, balance numeric, open_months numeric, has_left boolean
)
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  return query select a.coach_email, a.balance, a.open_months, not private.is_coach(a.coach_email)
    from private.accounts(array[caller_email()]) a
    where a.coach_email not in (select closed_coaches()) or a.coach_email = my_studio();
end $$;
grant execute on function client_debts to signed_in, server;
grant execute on function own_debts to signed_in;

/* Returns since when the trainee's oldest unpaid charge waits, or null. Payments cover the oldest charges for other things
   first. */
create or replace function private.owed_since(p_client text, p_coach text) returns date
language sql stable as $$
  with charges as (
    select id, txn_date, amount, (
        select min(period_start) from client_payments where charge_id = d.id and not paid) as open_month
    from client_debt_transactions d
    where (client_email, coach_email, type, status) = (p_client, p_coach, 'charge', 'approved')
  ), others as (
    select txn_date, sum(amount) over (order by txn_date desc, id desc) - amount as newer
    from charges where open_month is null
  )
  select min(since) from (
    select greatest(txn_date, open_month) as since from charges where open_month is not null
    union all
    select txn_date from others, private.accounts(array[p_client]) where coach_email = p_coach and private.unless_small(newer + left_over) < 0
  ) unpaid
$$;

/* Returns the sums of a trainee's account for their coach: what private.accounts returns, and `owed_since`. Deputies only
   learn what is left over, because they mark months. */
create or replace function account_sums(p_client text)
returns table (balance numeric, open_months numeric, left_over numeric, owed_since date)
language sql stable security definer set search_path = public, pg_temp as $$
  select case when is_coach then coalesce(a.balance, 0) end, case when is_coach then coalesce(a.open_months, 0) end,
         case when is_coach then coalesce(a.left_over, 0) else greatest(a.left_over, 0) end,
         case when is_coach then private.owed_since(c.email, c.coach_email) end
  from clients c
  cross join lateral (select c.coach_email = as_coach() or is_admin() as is_coach) caller
  left join private.accounts(array[c.email]) a on a.coach_email = c.coach_email
  where c.email = p_client and (is_coach or is_deputy_client(c.email))
$$;
grant execute on function account_sums(text) to signed_in;

/* Tries changes of a trainee's period, and stores none. Returns for each what the trainee would then owe in all: their debt
   and all open months, also those to come. Below 0, it is a credit. Null if the caller may not change the trainee.
   `p_changes`: a list of objects with new values by column. */
create or replace function owed_after(p_client text, p_changes jsonb) returns numeric[]
language plpgsql set search_path = public, pg_temp as $$
declare
  change jsonb;
  owed   numeric;
  sums   numeric[] := '{}';
begin
  for change in select * from jsonb_array_elements(p_changes) loop
    owed := null;
    begin
      update clients c set
        (coaching_start, coaching_end, plan_type, subscription_price, client_type, periods) = (
          select coaching_start, coaching_end, plan_type, subscription_price, client_type, periods
          from jsonb_populate_record(c, change))
      where email = p_client;
      if found then
        select coalesce(sum(amount), 0) - left_over into owed
        from account_sums(p_client)
        left join (client_payments m join clients c on (c.email, c.coach_email) = (m.client_email, m.coach_email))
          on email = p_client and not paid and not is_dropped
        group by left_over;
      end if;
      raise exception using errcode = 'UNDO0';
    exception when sqlstate 'UNDO0' then null;
    end;
    sums := sums || owed;
  end loop;
  return sums;
end $$;
grant execute on function owed_after to signed_in;

create or replace function client_money(
  p_client text,
  out payments client_payments[],                      -- the schedule, first updated to match the trainee's plan
  out splits coaching_splits[],
  out next_split bigint,                               -- the split for the next receipt
  out package client_packages,                         -- the newest
  out ledger client_debt_transactions[],               -- newest first
  out balance numeric,                                 -- the account's sums, as in private.accounts
  out open_months numeric,
  out left_over numeric,
  out owed_since date,                                 -- when the oldest unpaid charge was written, or its month began
  out receipts receipts[],                             -- newest first
  out prices jsonb                                     -- the coach's price list
)
language sql set search_path = public, pg_temp as $$
  select build_payment_schedule(p_client);
  select
    array(select p from client_payments p where client_email = c.email and coach_email = c.coach_email
          order by seq, period_start),
    array(select s from coaching_splits s where client_email = c.email and senior_email = c.coach_email order by id),
    next_split(c.email),
    (select p from client_packages p
     where client_email = c.email and coach_email = c.coach_email order by created_at desc, id desc limit 1),
    array(select d from client_debt_transactions d
          where client_email = c.email and coach_email = c.coach_email order by txn_date desc, created_at desc, id desc),
    balance, open_months, left_over, owed_since,
    array(select r from receipts r
          where client_email = c.email and coach_email = c.coach_email order by receipt_date desc, id desc),
    (select plan_prices from coaches where email = c.coach_email)
  from clients c left join account_sums(p_client) on true where c.email = p_client
$$;
grant execute on function next_split, next_splits, client_money to signed_in;

/* Returns the caller's income from valid receipts: of all time, and since a day. */
create or replace function income_sums(p_since date, out total numeric, out since numeric)
language sql stable set search_path = public, pg_temp as $$
  select coalesce(sum(amount), 0), coalesce(sum(amount) filter (where receipt_date >= p_since), 0)
  from receipts where coach_email = caller_email() and cancelled_at is null
$$;

/* Returns what the caller's trainees still have to pay for their packages. What former trainees bought doesn't count:
   nobody could mark it as paid. */
create or replace function owed_packages() returns table (client_email text, amount bigint)
language sql stable set search_path = public, pg_temp as $$
  select p.client_email, sum(amount_total - greatest(amount_paid, months_paid))
  from client_packages p join clients c on (c.email, c.coach_email) = (p.client_email, p.coach_email)
  where p.coach_email = caller_email() and amount_total > greatest(amount_paid, months_paid)
  group by p.client_email
$$;
grant execute on function income_sums(date), owed_packages() to signed_in;
