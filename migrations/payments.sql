-- The months of a trainee's coaching. Pages can only read them: the schedule follows the trainee's plan here, and
-- paid_months.sql records which charge asks for a month and which payment has paid it.

create table if not exists client_payments (
  id           bigint generated always as identity primary key,
  client_email text not null,
  coach_email  text not null,
  seq          int not null check (seq >= 1),          -- the 2 in "payment 2 of 3"
  total        int not null check (total >= 1),        -- the 3
  period       date not null,                          -- the first day of the period that the month belongs to
  period_start date not null,
  period_end   date not null,
  list_price   numeric(10,2) not null check (list_price >= 0), -- by the trainee's plan
  amount       numeric(10,2) not null check (amount >= 0),     -- what the month costs: a charge may name another price
  charge_id    bigint,                                 -- the charge that asks for the month
  wrote_charge boolean not null default false,         -- that charge exists only because the month was paid
  is_let_go    boolean not null default false,         -- the coach doesn't ask for the month
  written_off  bigint,                                 -- the write-off of its charge, or of what was left of its price
  -- Nobody asks for the month. If it is paid or charged by mistake, taking that back leaves it dropped.
  is_dropped   boolean not null generated always as
    (not paid and charge_id is null and (is_let_go or written_off is not null)) stored,
  paid         boolean not null default false,
  paid_at      date,
  paid_by      text,
  receipt_id   bigint,                                 -- the receipt that was issued when the month was marked as paid
  is_unmarked  boolean not null default false,         -- the coach has taken the mark back: what is left over doesn't pay it
  created_at   timestamptz not null default now(),
  unique (client_email, coach_email, period, seq)
);
create index if not exists idx_payments_client on client_payments (client_email, seq);
create index if not exists idx_payments_coach on client_payments (coach_email);
create index if not exists idx_payments_charge on client_payments (charge_id) where charge_id is not null;

create policy pay_sel on client_payments for select to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));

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

/* Updates the schedule to match the trainee's plan, and returns the number of months. `p_was`: the start of coaching until
   now. `p_reprices`: the trainee has a new plan or price, which counts at once. A new price list counts from the next
   period. */
create or replace function private.update_schedule(trainee clients, p_was date default null, p_reprices boolean default false)
returns int
language plpgsql set timezone = 'Asia/Jerusalem' set plan_cache_mode = force_generic_plan as $$
declare
  months   constant int := case when private.has_period(trainee) and not trainee.is_asked and trainee.coach_email <> ''
                           then coalesce(plan_months(trainee.plan_type), 0) else 0 end;
  monthly  constant numeric := case when months > 0 then private.monthly_price(trainee) end;
  starts   constant date := trainee.coaching_start;
  ends     constant date := starts + make_interval(months => months);
  first_id bigint;                                     -- null if the period is new
begin
  perform private.remove_months(array(
    select id from client_payments
    where client_email = trainee.email and coach_email is distinct from trainee.coach_email
      and not paid and period_start > current_date), starts);
  if months > 0 and monthly is null then return 0; end if;
  -- A start that moves by less than two weeks is a correction: the same period goes on.
  update client_payments set period = starts
  where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, p_was) and abs(starts - p_was) < 14
    and not exists (select from client_payments
      where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, starts));
  select min(id) into first_id from client_payments
  where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, starts);

  -- Months that had begun stay until somebody pays or drops them, unless the new period includes them. A period that was
  -- entered after this one had a wrong start.
  perform private.remove_months(array(
    select id from client_payments
    where (client_email, coach_email) = (trainee.email, trainee.coach_email) and not paid and case
      when months = 0 then period_start > current_date
      when period = starts then seq > months
      else id > first_id or period_start >= starts and (period_start < ends or period_start > current_date) end), starts);

  -- Every month is counted from the start: after 31 January comes 28 February, and then 31 March again.
  insert into client_payments as m
    (client_email, coach_email, seq, total, period, period_start, period_end, list_price, amount)
  select trainee.email, trainee.coach_email, place, months, starts, begins,
    starts + make_interval(months => place), monthly, monthly
  from generate_series(1, months) place
  cross join lateral (select (starts + make_interval(months => place - 1))::date as begins) day
  where not exists ( -- the trainee has paid this month in an earlier period, or owes it to an earlier coach
    select from client_payments
    where client_email = trainee.email and period_start = begins and (coach_email, period) <> (trainee.coach_email, starts))
  on conflict (client_email, coach_email, period, seq) do update
  set total = excluded.total, period_start = excluded.period_start, period_end = excluded.period_end
  where (m.total, m.period_start, m.period_end) <> (excluded.total, excluded.period_start, excluded.period_end);

  if p_reprices or starts > current_date then perform private.reprice(trainee, monthly); end if;
  if first_id is null then
    perform private.end_wait(trainee.email, trainee.coach_email, array(
      select id from client_payments
      where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, starts) order by seq));
  end if;
  if p_reprices or first_id is null then perform private.settle(trainee.email, trainee.coach_email); end if;
  return months;
end $$;

/* Sets the price of the present period's unpaid months. The charge of an automatic renewal changes with them; a price that
   the coach has charged by hand stays. */
create or replace function private.reprice(trainee clients, p_monthly numeric) returns void
language plpgsql as $$
begin
  with months as (
    select m.id, charge_id, m.amount, d.id is null as is_free
    from client_payments m
    left join client_debt_transactions d on d.id = charge_id and origin is distinct from 'renewal'
    where (m.client_email, m.coach_email, period) = (trainee.email, trainee.coach_email, trainee.coaching_start)
      and not paid and list_price <> p_monthly
  ), charged as (
    update client_debt_transactions d set amount = d.amount + change
    from (select charge_id, sum(p_monthly - amount) as change from months where is_free group by charge_id) changed
    where d.id = charge_id
  )
  update client_payments m set list_price = p_monthly, amount = case when is_free then p_monthly else m.amount end
  from months where m.id = months.id;
end $$;

/* Returns the accounts of these trainees, one for each coach:
     balance      what the trainee owes. Below 0, it is their credit, after all open months
     open_months  what the months add up to that have begun and that nobody has charged, less what is left over
     left_over    money that has paid neither a month nor anything else. Below 0, it is what the trainee owes for other
                  things than months
   Less than a shekel is no debt: it is left of a price divided by months (domain/debts.ts). */
create or replace function private.accounts(p_clients text[])
returns table (client_email text, coach_email text, balance numeric, open_months numeric, left_over numeric)
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select client_email, coach_email,
    case when abs(owed) < 1 then 0 when owed < 0 then least(owed + uncharged, 0) else owed end,
    round(greatest(uncharged + least(owed, 0), 0)),
    charged - owed
  from (
    select client_email, coach_email, sum(owed) as owed, sum(charged) as charged, sum(uncharged) as uncharged
    from (
      select client_email, coach_email, case type when 'charge' then amount else -amount end as owed, 0 as charged, 0 as uncharged
      from client_debt_transactions where client_email = any (p_clients) and status = 'approved'
      union all
      select client_email, coach_email, 0, case when charge_id is not null then amount else 0 end,
             case when charge_id is null and period_start <= current_date then amount else 0 end
      from client_payments where client_email = any (p_clients) and not paid and not is_dropped
    ) entries
    group by client_email, coach_email
  ) sums
$$;

create or replace trigger trg_follow_months after update of paid, is_dropped on client_payments
  for each row when ((old.paid, old.is_dropped) <> (new.paid, new.is_dropped)) execute function private.refresh_packages();

/* Updates a trainee's schedule. Returns 0 if there is nothing to schedule, or if the caller may not see it. */
create or replace function build_payment_schedule(p_client text) returns int
language sql security definer set search_path = public, pg_temp as $$
  select coalesce((
    select private.update_schedule(c) from ( -- locked first: the nightly renewal may be changing the period
      select c from clients c
      where email = p_client and (coach_email = as_coach() or is_deputy_client(email) or is_admin()) for no key update
    ) locked (c)), 0)
$$;
grant execute on function build_payment_schedule(text) to signed_in;

create or replace procedure private.follow_plan(old clients, new clients)
language sql security definer set search_path = public, pg_temp as $$
  select private.update_schedule(new, old.coaching_start,
    (old.plan_type, old.subscription_price) is distinct from (new.plan_type, new.subscription_price))
$$;

/* Deletes the open months of a removed trainee, like their debts. */
create or replace procedure private.forget_months(old clients)
language sql security definer set search_path = public, pg_temp as
$$ delete from client_payments where client_email = old.email and not paid $$;

/* Sets a coach's new prices for periods to come, and builds schedules that had no price. */
create or replace procedure private.follow_prices(new coaches)
language sql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
  select private.update_schedule(c) from clients c
  where coach_email = new.email and (coaching_start > current_date or not exists (
    select from client_payments where (client_email, coach_email, period) = (c.email, c.coach_email, c.coaching_start)))
$$;
