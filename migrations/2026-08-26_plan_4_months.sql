-- Plan types, their months and their price; the payment schedule made of them; and the nightly renewal.

/* The months of a plan type. Any other plan is a manual one: no schedule, no renewal. */
create or replace function plan_months(p_plan text) returns int
language sql immutable parallel safe as $$
  select case p_plan
    when 'ליווי חודשי' then 1
    when 'ליווי 3 חודשים' then 3
    when 'ליווי 4 חודשים' then 4
    when 'ליווי חצי שנה' then 6
    when 'ליווי שנתי' then 12
  end
$$;
grant execute on function plan_months(text) to signed_in;

/* What a trainee pays a month: his own price (0 is one, too), or his coach's price for the whole plan divided
   by its months. A price list is typed by hand: what is no number in it is no price. */
create or replace function private.monthly_price(trainee clients) returns numeric
language sql stable as $$
  select coalesce(trainee.subscription_price, (
    select round((plan_prices ->> trainee.plan_type)::numeric / plan_months(trainee.plan_type), 2)
    from coaches
    where email = trainee.coach_email and plan_prices ->> trainee.plan_type ~ '^\d{1,7}(\.\d+)?$'))
$$;

/* Brings the schedule in line with the trainee's plan and price. It runs whenever his card is opened. Paid
   months stay as they were paid, and an open month keeps its id, so that two open cards can both mark it.
   Answers the number of months, or 0 when there is nothing to schedule or the caller has no say here. */
create or replace function build_payment_schedule(p_client text) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  trainee clients;
  months  int;
  monthly numeric;
begin
  select * into trainee from clients
  where email = p_client and (coach_email = caller_email() or is_deputy_client(email) or is_admin());
  months := plan_months(trainee.plan_type);
  monthly := private.monthly_price(trainee);
  if trainee.coach_email is null or months is null or monthly is null then return 0; end if;

  -- Every month counts from the start: a period from 31 January meets 28 February, and then 31 March again.
  with month as (
    select seq, (trainee.coaching_start + make_interval(months => seq - 1))::date as period_start,
           (trainee.coaching_start + make_interval(months => seq))::date as period_end
    from generate_series(1, months) as seq
  ), of_another_schedule as (
    delete from client_payments
    where client_email = trainee.email and coach_email = trainee.coach_email and not paid
      and period_start not in (select period_start from month)
  )
  insert into client_payments as stored
    (client_email, coach_email, seq, total, period_start, period_end, amount)
  select trainee.email, trainee.coach_email, seq, months, period_start, period_end, monthly from month
  on conflict (client_email, coach_email, period_start) do update
  set seq = excluded.seq, total = excluded.total, period_end = excluded.period_end,
      amount = case when stored.paid then stored.amount else excluded.amount end;
  return months;
end $$;
grant execute on function build_payment_schedule(text) to signed_in;

/* Starts a new period for every trainee who renews by himself and whose period has ended, and charges it to
   his account. A period that ended long ago is followed by one from today, not by a chain of them. Answers the
   number of trainees renewed; a second run on the same day finds none. */
create or replace function run_auto_renewals() returns int
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  trainee clients;
  months  int;
  ends    date;
  monthly numeric;
  renewed int := 0;
begin
  -- Packages whose status the calendar may have changed: the table's trigger looks at them again.
  update client_packages set status = status where status <> 'expired' and end_date < current_date + 7;

  for trainee in
    select * from clients
    where auto_renew and coaching_end < current_date and plan_months(plan_type) is not null
      and coalesce(last_auto_renew_at < current_date, true) and coalesce(frozen_until < current_date, true)
    for no key update
  loop
    months := plan_months(trainee.plan_type);
    ends := current_date + make_interval(months => months);
    monthly := private.monthly_price(trainee);
    update clients set coaching_start = current_date, coaching_end = ends, last_auto_renew_at = current_date
    where email = trainee.email;
    if monthly > 0 and trainee.coach_email is not null then
      -- The morning's notice to the trainee finds the charge by created_by.
      insert into client_debt_transactions
        (client_email, coach_email, type, category, amount, description, txn_date, created_by)
      values (trainee.email, trainee.coach_email, 'charge', 'מנוי', monthly * months,
              format('חידוש אוטומטי · %s · %s–%s', trainee.plan_type,
                     to_char(current_date, 'DD/MM/YYYY'), to_char(ends, 'DD/MM/YYYY')),
              current_date, 'חידוש אוטומטי');
    end if;
    renewed := renewed + 1;
  end loop;
  return renewed;
end $$;

-- Every day at 03:10 UTC: early morning in Israel, when no coach is in the middle of an edit.
do $$ begin
  if exists (select from pg_extension where extname = 'pg_cron') then
    perform cron.schedule('auto-renewals', '10 3 * * *', 'select run_auto_renewals()');
  end if;
end $$;
