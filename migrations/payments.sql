-- The months of a trainee's coaching, and which of them are paid. Pages can only read them: the schedule follows the
-- trainee's plan, and marking a month as paid records its money.
--
-- What a trainee owes is in the account (debts.sql). The automatic renewal charges a whole period there, and the coach may
-- charge by hand. For all other months, the charge is written together with the payment: until then they are open, but no
-- debt, because many coaches are paid without marking months.

create table if not exists client_payments (
  id             bigint generated always as identity primary key,
  client_email   text not null,
  coach_email    text not null,
  seq            int not null check (seq >= 1),         -- the 2 in "payment 2 of 3"
  total          int not null check (total >= 1),       -- the 3
  period_start   date not null,
  period_end     date not null,
  amount         numeric(10,2) not null check (amount >= 0),
  paid           boolean not null default false,
  paid_at        date,
  paid_by        text,
  receipt_id     bigint,
  created_at     timestamptz not null default now(),
  -- Payments and receipts that, as the coach has said, aren't for this month.
  other_payments bigint[] not null default '{}',
  other_receipts bigint[] not null default '{}',
  terms          text,                                  -- the plan and the trainee's own price that the amount follows
  paid_with      bigint[] not null default '{}',        -- payments that were in the account before the month was marked
  paid_parts     numeric[] not null default '{}',       -- how much of each of them the month used
  charge_id      bigint,                                -- what charges the month in the trainee's account
  wrote_charge   boolean not null default false,        -- whether that charge was written for this month alone
  is_dropped     boolean not null default false,        -- the coach doesn't ask for this month
  unique (client_email, coach_email, period_start)
);
alter table client_payments add column if not exists terms text;
alter table client_payments add column if not exists paid_with bigint[] not null default '{}';
alter table client_payments add column if not exists paid_parts numeric[] not null default '{}';
alter table client_payments add column if not exists charge_id bigint;
alter table client_payments add column if not exists wrote_charge boolean not null default false;
alter table client_payments add column if not exists is_dropped boolean not null default false;
create index if not exists idx_payments_client on client_payments (client_email, seq);
create index if not exists idx_payments_coach on client_payments (coach_email);
create index if not exists idx_payments_charge on client_payments (charge_id) where charge_id is not null;
alter table client_payments enable row level security;

drop policy if exists pay_sel on client_payments;
create policy pay_sel on client_payments for select to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));

drop policy if exists dep_sel_client_payments on client_payments;
create policy dep_sel_client_payments on client_payments for select to signed_in using (
  (coach_email, client_email) in (select * from deputy_threads()));

/* Returns the number of months of a plan type. Any other plan is a manual one, without a schedule or renewals. */
create or replace function plan_months(p_plan text) returns int
language sql immutable parallel safe as $$
  select (amounts() -> 'planMonths' ->> p_plan)::int
$$;
grant execute on function plan_months(text) to signed_in;

/* Returns what a trainee pays per month: their own price, which may be 0, or the coach's price for the whole plan
   divided by its months. Coaches type their price list by hand, so entries that aren't numbers are ignored. */
create or replace function private.monthly_price(trainee clients) returns numeric
language sql stable as $$
  select coalesce(trainee.subscription_price, (
    select round((plan_prices ->> trainee.plan_type)::numeric / plan_months(trainee.plan_type), 2)
    from coaches
    where email = trainee.coach_email and plan_prices ->> trainee.plan_type ~ '^\d{1,7}(\.\d+)?$'))
$$;

/* Returns the day on which a month's period began. After 31 January, a month begins on 28 February and ends on 31 March:
   the later of its two days counted back is right. */
create or replace function private.period_of(m client_payments) returns date
language sql immutable as $$
  select greatest(m.period_start - make_interval(months => m.seq - 1), m.period_end - make_interval(months => m.seq))::date
$$;

/* Returns a month as receipts and charges name it. */
create or replace function private.month_name(m client_payments) returns text
language sql immutable as $$
  select format('חודש %s %s · תשלום %s מתוך %s', extract(month from m.period_start),
    ('{ינואר,פברואר,מרץ,אפריל,מאי,יוני,יולי,אוגוסט,ספטמבר,אוקטובר,נובמבר,דצמבר}'::text[])[extract(month from m.period_start)],
    m.seq, m.total)
$$;

/* Writes the charge for a month that nothing charges yet, and returns its id. */
create or replace function private.charge_month(m client_payments, p_amount numeric) returns bigint
language sql set timezone = 'Asia/Jerusalem' as $$
  insert into client_debt_transactions (client_email, coach_email, type, category, amount, description, txn_date, created_by)
  values (m.client_email, m.coach_email, 'charge', 'מנוי', p_amount, private.month_name(m),
          least(m.period_start, current_date), caller_email())
  returning id
$$;

/* Returns whether the coach has written off the trainee's debt since this charge or payment. */
create or replace function private.is_written_off(d client_debt_transactions) returns boolean
language sql stable as $$
  select exists (
    select from client_debt_transactions
    where (client_email, coach_email, type, category) = (d.client_email, d.coach_email, 'payment', 'איפוס יתרה') and id > d.id)
$$;

/* Returns the charge in the trainee's account that stands for a month, or null. An automatic renewal charges the whole
   period. The coach may charge several months or all of a period by hand, the newest that had begun or was to begin within
   two weeks, or one month, also late. Coaches leave out the agorot of a price divided by months. A charge that is known
   already still counts after the month's price has changed. */
create or replace function private.charge_of(m client_payments) returns bigint
language sql stable as $$
  select id from client_debt_transactions d
  where (client_email, coach_email, type, status, category) = (m.client_email, m.coach_email, 'charge', 'approved', 'מנוי')
    and case when created_by = 'חידוש אוטומטי' then abs(txn_date - private.period_of(m)) < 14
        and m.seq <= coalesce(plan_months(split_part(description, ' · ', 2)), m.seq)
      when m.total > 1 and (id = m.charge_id and amount > m.amount + 1 or exists (
        select from generate_series(2, m.total) months where abs(amount - m.amount * months) < 1
          and months > (select count(*) from client_payments p where charge_id = d.id and id <> m.id
                        and abs(private.period_of(p) - private.period_of(m)) < 14)))
      then txn_date >= private.period_of(m) - 14 and not exists (
        select from client_payments later where (client_email, coach_email, seq) = (m.client_email, m.coach_email, 1)
          and period_start between private.period_of(m) + 14 and d.txn_date + 14 and coalesce(charge_id = d.id, true))
      else (id = m.charge_id or abs(amount - m.amount) < 1) and txn_date >= m.period_start - 14
        and not exists (select from client_payments where charge_id = d.id and id <> m.id) end
  order by created_by is not distinct from 'חידוש אוטומטי' desc, id = m.charge_id desc, id limit 1
$$;

/* Updates the schedule to match the trainee's plan and price, and returns the number of months. Paid months don't change,
   and open months keep their ids, so that two open cards can both mark them. A start that moves by less than two weeks is
   a correction: the same months go on. Otherwise, a new period begins. Months that had begun stay until they are marked or
   dropped. The charge of an automatic renewal follows its months: nobody owes those that a new plan has replaced. */
create or replace function private.update_schedule(trainee clients) returns int
language plpgsql set timezone = 'Asia/Jerusalem' set plan_cache_mode = force_generic_plan as $$
declare
  months    constant int := case when private.has_period(trainee) and not trainee.is_asked and trainee.coach_email <> ''
                            then coalesce(plan_months(trainee.plan_type), 0) else 0 end;
  monthly   constant numeric := case when months > 0 then private.monthly_price(trainee) end;
  now_terms constant text := concat_ws(' · ', trainee.plan_type, trainee.subscription_price);
  current   bigint[] := '{}';
  has_new   boolean := false;                            -- new terms
  charges   bigint[];
  m         client_payments;
  charge    bigint;
begin
  delete from client_payments
  where client_email = trainee.email and coach_email is distinct from trainee.coach_email and not paid and period_start > current_date;
  if months > 0 and monthly is null then return 0; end if;
  if months > 0 then
    -- A corrected start can move a paid month to the first day of an earlier open one. Then both are the same month.
    delete from client_payments earlier using client_payments p
    where (p.client_email, p.coach_email) = (trainee.email, trainee.coach_email) and p.paid
      and abs(private.period_of(p) - trainee.coaching_start) < 14
      and (earlier.client_email, earlier.coach_email) = (p.client_email, p.coach_email) and earlier.id <> p.id
      and not earlier.paid and earlier.charge_id is null
      and earlier.period_start = (trainee.coaching_start + make_interval(months => p.seq - 1))::date;
    -- Every month is counted from the start: after 31 January comes 28 February, and then 31 March again.
    with month as materialized (
      select place, starts, ends, known.id as known, known.terms <> now_terms as is_new
      from generate_series(1, months) place
      cross join lateral (select (trainee.coaching_start + make_interval(months => place - 1))::date as starts,
                                 (trainee.coaching_start + make_interval(months => place))::date as ends) days
      left join lateral (
        select id, terms from client_payments p
        where (client_email, coach_email) = (trainee.email, trainee.coach_email)
          and (period_start = starts or seq = place and abs(private.period_of(p) - trainee.coaching_start) < 14)
        order by abs(period_start - starts) limit 1) known on true
    ), updated as (
      update client_payments set
        seq = place, total = months, period_start = starts, period_end = ends, terms = now_terms,
        -- A new price list counts from the next period. What the coach has charged by hand doesn't follow the price at all.
        amount = case when paid or trainee.coaching_start <= current_date and coalesce(terms = now_terms, true) or exists (
                     select from client_debt_transactions where id = charge_id and created_by is distinct from 'חידוש אוטומטי')
                   then amount else monthly end
      from month
      where id = known and client_email = trainee.email -- reads only this trainee's rows
        and (trainee.coaching_start > current_date
          or (seq, total, period_start, period_end, terms) is distinct from (place, months, starts, ends, now_terms))
    ), added as (
      insert into client_payments (client_email, coach_email, seq, total, period_start, period_end, amount, terms)
      select trainee.email, trainee.coach_email, place, months, starts, ends, monthly, now_terms
      from month
      where known is null and not exists ( -- the trainee owes this month to an earlier coach
        select from client_payments
        where client_email = trainee.email and coach_email <> trainee.coach_email and period_start = starts)
      on conflict do nothing returning id -- another card may be open
    )
    select array(select known from month where known is not null union all select id from added),
           (select bool_or(is_new) from month) into current, has_new;
  end if;

  with gone as (
    delete from client_payments p
    where (client_email, coach_email) = (trainee.email, trainee.coach_email) and not paid and id <> all (current)
      -- The trainee never had the last months of a plan that is shorter now, nor those of a wrong start. Such months overlap
      -- the period, or were written after it.
      and (period_start > current_date or months > 0 and (abs(private.period_of(p) - trainee.coaching_start) < 14
        or period_start >= trainee.coaching_start and period_start < trainee.coaching_start + make_interval(months => months)
        or id > (select min(known) from unnest(current) known)))
    returning charge_id
  )
  select array_agg(charge_id) into charges from gone;
  -- One by one, because a charge for one month stands for no other. The newest that has begun comes first: late charges
  -- are for what is left.
  for m in
    select * from client_payments where client_email = trainee.email and not paid and not wrote_charge
    order by period_start > current_date, abs(period_start - current_date)
  loop
    charge := private.charge_of(m);
    if charge is distinct from m.charge_id then update client_payments set charge_id = charge where id = m.id; end if;
  end loop;

  if has_new then charges := charges || array(select charge_id from client_payments where id = any (current)); end if;
  update client_debt_transactions d set amount = (select coalesce(sum(amount), 0) from client_payments where charge_id = d.id)
  where id = any (charges) and created_by = 'חידוש אוטומטי' and not private.is_written_off(d);
  return months;
end $$;

/* Returns whether a month has begun that nobody has marked as paid, charged or dropped. `isOpenMonth` in domain/schedule.ts
   is the same. */
create or replace function private.is_open(m client_payments) returns boolean
language sql stable as $$
  select not m.paid and not m.is_dropped and m.charge_id is null and m.period_start <= (now() at time zone 'Asia/Jerusalem')::date
$$;

/* Returns what each of these trainees owes a coach, and what their open months add up to, in whole shekels as in the payment
   schedule. The balance of a trainee who has paid in advance is negative, and that credit covers open months, unless it comes
   from months that version 1.0.0 marked without charging them. Those who owe neither are left out, and so are agorot that are
   left of a price divided by months (domain/debts.ts). */
drop function if exists debts_to(text, text[]);
create function debts_to(p_coach text, p_clients text[])
returns table (client_email text, balance numeric, open_months numeric)
language sql stable security definer set search_path = public, pg_temp as $$
  select client_email, case when abs(balance) >= 1 then balance else 0 end, open_months
  from (
    select client_email, sum(owed) as balance, greatest(round(sum(month) + least(sum(owed + uncharged), 0)), 0) as open_months
    from (
      select client_email, case type when 'charge' then amount else -amount end as owed, 0 as month, 0 as uncharged
      from client_debt_transactions
      where coach_email = p_coach and status = 'approved' and client_email = any (p_clients)
      union all
      select client_email, 0, case when not paid then amount else 0 end, case when paid then amount else 0 end
      from client_payments m
      where coach_email = p_coach and client_email = any (p_clients) and (private.is_open(m) or paid and charge_id is null)
    ) entries
    group by client_email
  ) sums
  where abs(balance) >= 1 or open_months > 0
$$;
grant execute on function debts_to(text, text[]) to server;

/* Returns whether the coach waits for no money for the months that have begun: they are marked as paid or dropped, or the
   trainee's account covers them. A month dropped before the package began says nothing about it. */
create or replace function private.has_paid_months(p client_packages) returns boolean
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select coalesce(bool_and(paid or is_dropped or coalesce(case when charge_id is null then open_months else balance end, 0) <= 0), false)
  from client_payments m left join debts_to(p.coach_email, array[p.client_email]) on true
  where (m.client_email, coach_email) = (p.client_email, p.coach_email) and period_start <= current_date
    and case when paid then true
      when is_dropped then (period_start >= p.start_date - 14) is not false
      else charge_id is null or period_end > current_date end
$$;

/* Returns what a package's months add up to that are marked as paid. */
create or replace function private.paid_months(p client_packages) returns numeric
language sql stable as $$
  select coalesce(sum(amount), 0) from client_payments
  where paid and (client_email, coach_email) = (p.client_email, p.coach_email)
    and period_start >= p.start_date - 14 and period_start < p.end_date
$$;

do $$ begin
  if private.first_time('packages know their paid months') then update client_packages set status = status; end if;
end $$;

create or replace trigger trg_follow_months after update of paid, is_dropped on client_payments
  for each row when ((old.paid, old.is_dropped) <> (new.paid, new.is_dropped)) execute function private.refresh_packages('client_email');
create or replace trigger trg_follow_account after insert or update or delete on client_debt_transactions
  for each row execute function private.refresh_packages('client_email');

/* Updates a trainee's schedule. Returns 0 if there is nothing to schedule, or if the caller may not see it. */
create or replace function build_payment_schedule(p_client text) returns int
language sql security definer set search_path = public, pg_temp as $$
  select coalesce((
    select private.update_schedule(c) from clients c
    where email = p_client and (coach_email = as_coach() or is_deputy_client(email) or is_admin())), 0)
$$;
grant execute on function build_payment_schedule(text) to signed_in;

-- Schedules keep the prices of running periods, so every trainee has one, and not only those whose card was opened.
call private.fill_later('every trainee has a payment schedule', each => 'clients', portion => $$
  select private.update_schedule(c) from clients c where email = any ($1)
$$);

create or replace procedure private.follow_plan(new clients)
language sql security definer set search_path = public, pg_temp as $$ select private.update_schedule(new) $$;

/* Deletes the open months of a removed trainee, like their debts. */
create or replace procedure private.forget_months(old clients)
language sql security definer set search_path = public, pg_temp as
$$ delete from client_payments where client_email = old.email and not paid $$;
grant execute on procedure private.follow_plan, private.forget_months to signed_in, server;

/* Finds out which months are charged, after the coach has charged by hand or deleted a charge. A deleted renewal charge
   drops its open months. Paid months always keep a charge: without one, their payment would cover other debts. */
create or replace function private.follow_charge() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  charge constant client_debt_transactions := coalesce(new, old);
begin
  if charge.type <> 'charge' or charge.category is distinct from 'מנוי' then return null; end if;
  if tg_op = 'DELETE' and charge.created_by = 'חידוש אוטומטי' then
    update client_payments set is_dropped = true where charge_id = charge.id and not paid;
  end if;
  if tg_op = 'DELETE' then
    update client_payments m set charge_id = private.charge_month(m, amount), wrote_charge = true
    where charge_id = charge.id and paid and not wrote_charge;
  end if;
  perform private.update_schedule(c) from clients c where email = charge.client_email;
  if tg_op = 'INSERT' then
    -- A charge for the whole period includes the months that were marked before.
    with marked as (
      select id, charge_id from client_payments m
      where wrote_charge and (client_email, coach_email) = (charge.client_email, charge.coach_email)
        and total > 1 and abs(charge.amount - amount * total) < 1 and exists (
          select from client_payments o where charge_id = charge.id and abs(private.period_of(o) - private.period_of(m)) < 14)
    ), included as (
      update client_payments m set charge_id = charge.id, wrote_charge = false from marked where m.id = marked.id
    )
    delete from client_debt_transactions where id in (select charge_id from marked);
  end if;
  return null;
end $$;

create or replace trigger trg_follow_charge after insert or update or delete on client_debt_transactions
  for each row when (current_user = 'signed_in') execute function private.follow_charge();

/* Runs before and after the coach's price list changes. Before, it keeps the old prices of running periods without a
   schedule. After, it sets the new prices for periods to come, and builds schedules that had no price. */
create or replace procedure private.follow_prices(new coaches)
language sql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
  select private.update_schedule(c) from clients c
  where coach_email = new.email and (coaching_start > current_date or not exists (
    select from client_payments where (client_email, coach_email, period_start) = (c.email, c.coach_email, c.coaching_start)))
$$;
grant execute on procedure private.follow_prices to signed_in, server;
