-- The months of a trainee's coaching. Pages can only read them: the schedule follows the trainee's plan here, and
-- paid_months.sql records which charge asks for a month and which payment has paid it.

-- A month is in one of these states:
--   to come   it hasn't begun, and nobody has charged it
--   open      it has begun or is charged, and waits for its money
--   paid      `paid`
--   dropped   nobody asks for it: the coach has let it go (`is_let_go`), or has written its charge off (`written_off`)
--   hidden    another period has it instead, or its renewal was taken back (`hidden_by`). Pages don't see it. It returns
--             with all that was decided about it if it is needed again
create table if not exists client_payments (
  id           bigint generated always as identity primary key,
  client_email text not null,
  coach_email  text not null,
  seq          int not null check (seq >= 1),          -- the 2 in "payment 2 of 3"
  total        int not null check (total >= 1),        -- the 3
  period       int not null,                           -- the number of its period: the present one is `periods` in clients
  period_start date not null,
  period_end   date not null,
  list_price   numeric(10,2) not null check (list_price >= 0), -- by the trainee's plan
  amount       numeric(10,2) not null check (amount >= 0),     -- what the month costs: a charge may name another price
  charge_id    bigint,                                 -- the charge that asks for the month
  is_let_go    boolean not null default false,         -- the coach doesn't ask for the month
  written_off  bigint,                                 -- the write-off of its charge, or of what was left of its price
  hidden_by    int,                                    -- the number of the period that hides the month, which may be its own
  -- Nobody asks for the month. If it is paid or charged by mistake, taking that back leaves it dropped.
  is_dropped   boolean not null generated always as
    (not paid and charge_id is null and (is_let_go or written_off is not null or hidden_by is not null)) stored,
  paid         boolean not null default false,
  paid_at      date,
  paid_by      text,
  receipt_id   bigint,                                 -- the receipt that was issued when the month was marked as paid
  is_unmarked  boolean not null default false,         -- the coach has taken the mark back: what is left over doesn't pay it
  created_at   timestamptz not null default now(),
  unique (client_email, coach_email, period, seq)
);
-- What was missing when the month was paid, at most a shekel. The price falls by it until the payment is taken back.
alter table client_payments add column if not exists let_off numeric(10,2) not null default 0;
-- Of version 1.0.0. The trigger names all columns, and limits.sql creates it again.
drop trigger if exists trg_count_written on client_payments;
alter table client_payments drop column if exists was_start;
create index if not exists idx_payments_client on client_payments (client_email, seq);
create index if not exists idx_payments_coach on client_payments (coach_email);
create index if not exists idx_payments_charge on client_payments (charge_id) where charge_id is not null;

create policy pay_sel on client_payments for select to signed_in using (
  hidden_by is null and (coach_email = (select as_coach()) or (select is_admin())));

create policy dep_sel_client_payments on client_payments for select to signed_in using (
  hidden_by is null and (coach_email, client_email) in (select * from deputy_threads()));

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

/*
 * Counts the trainee's periods. Whoever writes other dates or another plan says with `periods` what they mean. By default,
 * they correct the present period. With `periods` + 1 they begin the next one. With `periods` - 1 they take that renewal back:
 * the dates are then those of the period before (`earlier_period`).
 *
 * The first dates or the first plan that a coach gives always begin a period, and so do those after a punch card.
 */
create or replace procedure private.count_period(old clients, inout new clients)
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  was      clients := old; -- the period that the new values correct
  is_given constant boolean := new.coaching_start <> old.coaching_start
    or new.plan_type <> '' and new.plan_type is distinct from old.plan_type
    -- Of a manual plan, people may only enter the end.
    or plan_months(new.plan_type) is null and new.coaching_end <> old.coaching_end
      and new.frozen_until is not distinct from old.frozen_until;
begin
  new.period_months := plan_months(new.plan_type);
  new.was_over := new.coaching_end < current_date and case when old.email is null then not private.is_open_request(new)
    else old.was_over end;
  if old.email is null then
    new.periods := 1 + greatest((select max(period) from client_payments where client_email = new.email), 0);
    -- Somebody who was removed by mistake: the last period goes on, so that its paid months follow a corrected start.
    if exists (
      select from client_payments
      where (client_email, coach_email, period) = (new.email, new.coach_email, new.periods - 1)
        and period_start = new.coaching_start + make_interval(months => seq - 1)) then
      new.periods := new.periods - 1;
    end if;
    return;
  end if;

  if is_given and (not new.has_own_dates or old.client_type = 'studio' and new.client_type is distinct from 'studio') then
    new.periods := old.periods + 1;
    new.has_own_dates := true;
    new.earlier_period := null;
  elsif new.periods = old.periods + 1 then
    new.earlier_period := case when new.client_type is distinct from 'freelancer' then jsonb_build_object(
      'coaching_start', old.coaching_start, 'coaching_end', old.coaching_end, 'plan_type', old.plan_type,
      'subscription_price', old.subscription_price, 'period_months', old.period_months,
      'entered', case when old.earlier_period is null then (
        select created_at::date from client_payments
        where (client_email, coach_email, period, seq) = (old.email, old.coach_email, old.periods, 1)) end) end;
  elsif new.periods = old.periods - 1 and old.earlier_period is not null then
    was := jsonb_populate_record(old, old.earlier_period);
    new.earlier_period := null;
  elsif new.periods <> old.periods then
    raise exception 'המנוי השתנה בינתיים. רענן את הדף ונסה שוב.';
  end if;

  if new.has_own_dates and not private.is_owner(new.coach_email) then
    new.running_plan := null; -- no track's dates any more
  end if;
  new.coached_since := least(new.coached_since, new.coaching_start);
  if new.periods > old.periods then return; end if;
  if new.coached_since = was.coaching_start and not (old.was_over and new.coaching_end >= current_date) then
    new.coached_since := new.coaching_start; -- unless the coach enters the running period instead of one that was over
  end if;
  if new.period_months > 0 then
    new.period_months := greatest(new.period_months, (
      select count(*)
      from generate_series(1, greatest(was.period_months, (
        select max(seq) from client_payments
        where (client_email, coach_email, period) = (old.email, new.coach_email, new.periods) and hidden_by is null))) place
      where new.coaching_start + make_interval(months => place - 1) <= current_date));
  end if;
end $$;

create or replace function private.is_charged_by_hand(m client_payments) returns boolean
language sql stable as
$$ select exists (select from client_debt_transactions where id = m.charge_id and origin is null) $$;

/* Returns whether a month stays although another period includes it: it is paid, dropped, or charged by hand. */
create or replace function private.is_decided(m client_payments) returns boolean
language sql stable as $$
  select m.paid or case when m.charge_id is null then m.is_let_go or m.written_off is not null
    else private.is_charged_by_hand(m) end
$$;

/* Updates the schedule to match the trainee's plan, and returns the number of months. `p_is_new`: a period begins. `was`:
   the trainee's row before a change, or the earlier period that has returned. A new plan or price counts at once, but a new price list only from the next period.
   Money that is left over pays the months of a new period. After a correction, only the next night does. */
create or replace function private.update_schedule(
  trainee clients, p_is_new boolean default false, was clients default null
) returns int
language plpgsql set timezone = 'Asia/Jerusalem' set plan_cache_mode = force_generic_plan as $$
declare
  months   constant int := case when private.has_period(trainee) and not trainee.is_asked and trainee.coach_email <> ''
                           then coalesce(plan_months(trainee.plan_type), 0) else 0 end;
  monthly  constant numeric := case when months > 0 then private.monthly_price(trainee) end;
  starts   constant date := trainee.coaching_start;
  is_first boolean;
  loose    bigint[];
begin
  -- Months to come end with the coach, and so do the periods whose renewal was taken back.
  perform private.hide_months(array_agg(id), greatest(period, trainee.periods)) from client_payments m
  where client_email = trainee.email and hidden_by is null and case
    when coach_email is distinct from trainee.coach_email then period_start > current_date and not private.is_decided(m)
    else period > trainee.periods end
  group by period;

  if p_is_new then
    -- After a renewal that was taken back, only one from the same day is the same, and none with another coach.
    update client_payments m set period = used.lowest - 1, hidden_by = used.lowest - 1
    from (select least(min(period), 0) as lowest from client_payments where client_email = trainee.email) used
    where (client_email, period) = (trainee.email, trainee.periods) and (coach_email <> trainee.coach_email or exists (
      select from client_payments first
      where (first.client_email, first.coach_email, first.period, seq) = (m.client_email, m.coach_email, m.period, 1)
        and first.period_start <> starts));
  end if;
  is_first := not exists (
    select from client_payments
    where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, trainee.periods));
  -- What was left over has paid these at night, because they had begun. By the corrected start, they haven't. Without their
  -- charge, the money is gone too: the trainee was removed in the meantime.
  loose := array(
    select id from client_payments
    where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, trainee.periods)
      and private.has_period(trainee) and paid and paid_by is null and paid_at >= period_start
      and starts + make_interval(months => seq - 1) > current_date
      and exists (select from client_debt_transactions where id = charge_id));
  perform private.unpay(loose);
  -- Every month is counted from the start: after 31 January comes 28 February, and then 31 March again.
  update client_payments set
    period_start = starts + make_interval(months => seq - 1), period_end = starts + make_interval(months => seq)
  where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, trainee.periods)
    and period_start <> (starts + make_interval(months => seq - 1))::date and private.has_period(trainee);
  if months > 0 and monthly is null then return 0; end if;
  insert into client_payments
    (client_email, coach_email, seq, total, period, period_start, period_end, list_price, amount)
  select trainee.email, trainee.coach_email, place, months, trainee.periods, starts + make_interval(months => place - 1),
    starts + make_interval(months => place), monthly, monthly
  from generate_series(1, months) place
  on conflict (client_email, coach_email, period, seq) do nothing;

  perform private.place_months(trainee, months);
  -- Unless it covers all that is left of the period: then it had paid them ahead.
  if loose <> '{}' then perform private.settle(trainee.email, trainee.coach_email, loose); end if;
  -- A renewal that returns after it was taken back may have months with an earlier price, and a manual plan has none for them.
  if p_is_new or was.email <> '' and plan_months(was.plan_type) is null then
    perform private.reprice(trainee, monthly, months);
  elsif was.email <> '' and was.subscription_price is distinct from trainee.subscription_price then
    perform private.reprice(trainee, monthly, months, was.subscription_price);
  elsif trainee.subscription_price is null and (starts > current_date or was.plan_type <> trainee.plan_type) then
    perform private.reprice(trainee, monthly, months);
  end if;
  if is_first then
    perform private.end_wait(trainee.email, trainee.coach_email, array(
      select id from client_payments
      where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, trainee.periods)
        and not paid and not is_dropped and charge_id is null order by seq));
  end if;
  if p_is_new then perform private.settle(trainee.email, trainee.coach_email); end if;
  return months;
end $$;

drop function if exists private.place_months(clients, int, date);
/* Hides the months that the present period has instead of earlier ones, or that it leaves out, and shows those that are
   needed again. What was hidden by periods before it stays hidden. */
create or replace function private.place_months(trainee clients, p_months int) returns void
language plpgsql set timezone = 'Asia/Jerusalem' as $$
declare
  own constant int := trainee.periods;
begin
  -- Earlier periods keep the months that began before this one. Without coaching, no other months begin.
  perform private.hide_months(array_agg(id), hider)
  from (
    select id, hidden_by, case when not private.is_decided(m) and case when private.has_period(trainee)
      then period_start >= trainee.coaching_start else hidden_by = own or period_start > current_date
      end then own end as hider
    from client_payments m
    where (client_email, coach_email) = (trainee.email, trainee.coach_email)
      and period < own and coalesce(hidden_by >= own, true)
  ) earlier
  where hider is distinct from hidden_by group by hider;

  -- This one leaves out the months after its end, if the trainee leaves early, and those that hadn't begun when the plan
  -- became shorter. It also leaves out what they have paid in an earlier period, or owe to an earlier coach. Nobody pays
  -- twice for a month: if a correction has moved a paid one to the day of another, its money is left over.
  perform private.hide_months(array_agg(id), hider)
  from (
    select id, hidden_by, case when not private.is_decided(m) and (
        period_start >= trainee.coaching_end or seq > p_months and (hidden_by = own or period_start > current_date))
      or (not private.is_decided(m) or m.paid and not private.is_charged_by_hand(m)) and exists (
      select from client_payments other
      where other.client_email = trainee.email and other.hidden_by is null
        and (not m.paid or other.coach_email = trainee.coach_email and other.period_start = m.period_start)
        and case when other.coach_email <> trainee.coach_email then other.period_start = m.period_start
          else other.period < own and private.is_decided(other) and (other.period_start = m.period_start
            or not other.is_dropped and other.period_start > m.period_start and other.period_start < m.period_end) end)
      then own end as hider
    from client_payments m
    where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, own)
  ) present
  where hider is distinct from hidden_by group by hider;

  update client_payments m set total = places
  from (select greatest(max(seq), p_months, 1) as places from client_payments
        where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, own) and hidden_by is null) shown
  where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, own) and total <> places;
end $$;

/* Sets the price of the present period's unpaid months, or of those that had the price `p_was`, but not of those that are left
   of a longer plan. Hidden months may return, so they get it too, unless they remember a payment. The charge of an automatic
   renewal changes with them; a price that the coach has charged by hand stays. */
create or replace function private.reprice(
  trainee clients, p_monthly numeric, p_months int, p_was numeric default null
) returns void
language plpgsql as $$
begin
  with months as (
    select m.id, charge_id, m.amount, d.id is null as is_free
    from client_payments m
    left join client_debt_transactions d on d.id = charge_id and origin is distinct from 'renewal'
    where (m.client_email, m.coach_email, period) = (trainee.email, trainee.coach_email, trainee.periods)
      and (seq <= p_months or hidden_by is not null) and not paid and paid_at is null
      and list_price <> p_monthly and (list_price = p_was) is not false
  ), charged as (
    update client_debt_transactions d set amount = d.amount + change
    from (select charge_id, sum(p_monthly - amount) as change from months where is_free group by charge_id) changed
    where d.id = charge_id
  )
  update client_payments m set list_price = p_monthly, amount = case when is_free then p_monthly else m.amount end
  from months where m.id = months.id;
end $$;

/* Lets a corrected price also count for months of the present period that were paid at the earlier one (`p_was`): their
   money pays again. Returns how many there were. If the coach doesn't ask for a part of a month, it keeps its price. */
create or replace function reprice_paid_months(p_client text, p_was numeric) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  trainee clients;
  marked  client_payments[];
  months  bigint[];
begin
  perform private.must_be_coach_of(p_client);
  select * into trainee from clients where email = p_client for no key update;
  marked := array(
    select m from client_payments m
    where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, trainee.periods)
      and paid and list_price = p_was and not is_let_go and written_off is null
      and (charge_id is null or exists ( -- or their money is gone, as in update_schedule
        select from client_debt_transactions where id = charge_id and origin is not null)));
  months := array(select id from unnest(marked));
  perform private.unpay(months);
  perform private.reprice(trainee, private.monthly_price(trainee), plan_months(trainee.plan_type), p_was);
  perform private.pay_months(months, private.left_over(trainee.email, trainee.coach_email));
  update client_payments m set receipt_id = was.receipt_id from unnest(marked) was where m.id = was.id and m.paid;
  return cardinality(months);
end $$;
grant execute on function reprice_paid_months(text, numeric) to signed_in;

/* Returns whether money is enough for a price. At most a shekel may be missing. */
create or replace function private.is_enough(p_money numeric, p_price numeric) returns boolean
language sql immutable as $$ select p_price - p_money <= 1 $$;

/* Returns the accounts of these trainees, one for each coach:
     balance      what the trainee owes. Below 0, it is their credit, after all open months
     open_months  what the months add up to that have begun and that nobody has charged, less what is left over
     left_over    money that has paid neither a month nor anything else. Below 0, it is what the trainee owes for other
                  things than months
   Less than a shekel is nothing: it is left of a price divided by months (domain/debts.ts). */
create or replace function private.accounts(p_clients text[])
returns table (client_email text, coach_email text, balance numeric, open_months numeric, left_over numeric)
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select client_email, coach_email,
    private.unless_small(case when owed < 0 then least(owed + uncharged, 0) else owed end),
    round(greatest(uncharged + least(owed, 0), 0)),
    private.unless_small(charged - owed)
  from (
    select client_email, coach_email, sum(owed) as owed, sum(charged) as charged, sum(uncharged) as uncharged
    from (
      select client_email, coach_email,
             case type when 'charge' then amount else -amount end as owed, 0 as charged, 0 as uncharged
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

-- Version 1.0.0 didn't store the earlier period, and asked for months after an early end.
call private.fill_later('renewals of version 1.0.0 can be taken back', each => 'clients', portion => $$
  update clients c set earlier_period = jsonb_build_object(
    'coaching_start', starts,
    -- A night has renewed on the day after the last one, which a freeze may have moved.
    'coaching_end', case when last_auto_renew_at = coaching_start + 1 then coaching_start else ends end,
    'plan_type', (select key from json_each_text(amounts() -> 'planMonths') where value::int = months),
    'subscription_price', case when price = private.monthly_price(c) then subscription_price else price end,
    'period_months', months, 'entered', case when period = 1 then entered end)
  from (
    select client_email, coach_email, period, min(period_start) as starts, max(period_end) as ends, max(total) as months,
      max(list_price) as price, min(created_at)::date as entered
    from client_payments where client_email = any ($1) group by client_email, coach_email, period) earlier
  where (c.email, c.coach_email, c.periods - 1) = (client_email, earlier.coach_email, period) and earlier_period is null
$$);
-- In version 1.0.0, a coach's first plan gave no dates of their own to somebody who came from another one. The next start would
-- begin a second period.
call private.fill_later('whoever has a plan has dates', each => 'clients', portion => $$
  update clients c set has_own_dates = true
  where email = any ($1) and not has_own_dates and plan_type <> '' and exists (
    select from client_payments where (client_email, coach_email) = (c.email, c.coach_email))
$$);
call private.fill_later('nobody is asked for months after an early end', each => 'clients', portion => $$
  select private.update_schedule(c) from clients c
  where email = any ($1) and exists (
    select from client_payments
    where (client_email, coach_email, period) = (c.email, c.coach_email, periods)
      and period_start >= coaching_end and not paid and not is_dropped)
$$);

create or replace procedure private.follow_plan(old clients, new clients)
language sql security definer set search_path = public, pg_temp as $$
  select private.update_schedule(new, new.periods > coalesce(old.periods, 0),
    case when new.periods < old.periods then jsonb_populate_record(old, old.earlier_period) else old end)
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
    select from client_payments where (client_email, coach_email, period) = (c.email, c.coach_email, c.periods)))
$$;
