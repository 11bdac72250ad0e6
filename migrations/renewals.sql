-- The nightly renewal of trainees whose coaching continues automatically.

/* Returns whether a trainee's coaching continues automatically after the period. It needs a coach who works here and
   whom the trainee can pay. */
create or replace function private.renews(c clients) returns boolean
language sql stable as $$
  select c.auto_renew and not c.is_asked and private.has_period(c) and plan_months(c.plan_type) is not null
    and private.is_coach(c.coach_email)
    and coalesce(c.frozen_until < (now() at time zone 'Asia/Jerusalem')::date, true)
$$;

/* Starts a new period for every trainee who renews automatically and whose period has ended, and charges it to their
   account. The new period starts today, even if the last one ended long ago. Returns the number of renewed trainees. A
   second run on the same day renews nobody. */
create or replace function run_auto_renewals() returns int
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  trainee clients;
  ends    date;
  renewed int := 0;
begin
  -- The status of these packages may change just because time passes. This lets the table's trigger compute it again.
  update client_packages set status = status
  where status <> 'expired' and (end_date < current_date + 7
    or (client_email, coach_email) in (select client_email, coach_email from client_payments where period_start = current_date));

  for trainee in
    select * from clients c
    where auto_renew and coaching_end < current_date and coalesce(last_auto_renew_at < current_date, true) and private.renews(c)
    for no key update
  loop
    -- Under a longer plan, the trainee may have paid for months to come. These come first.
    select max(period_end) into ends from client_payments
    where (client_email, coach_email) = (trainee.email, trainee.coach_email) and paid;
    if ends > current_date then
      update clients set coaching_end = ends where email = trainee.email;
      continue;
    end if;
    ends := current_date + make_interval(months => plan_months(trainee.plan_type));
    update clients set coaching_start = current_date, coaching_end = ends, last_auto_renew_at = current_date
    where email = trainee.email;
    -- What the coach has charged by hand before isn't charged again. The morning notification to the trainee finds the
    -- charge by its origin.
    insert into client_debt_transactions
      (client_email, coach_email, type, origin, category, amount, description, txn_date, created_by, for_months)
    select trainee.email, trainee.coach_email, 'charge', 'renewal', 'מנוי', sum(amount),
           format('חידוש אוטומטי · %s · %s–%s', trainee.plan_type,
                  to_char(current_date, 'DD/MM/YYYY'), to_char(ends, 'DD/MM/YYYY')),
           current_date, 'חידוש אוטומטי', array_agg(id order by seq)
    from client_payments
    where (client_email, coach_email, period) = (trainee.email, trainee.coach_email, current_date)
      and (charge_id is null or wrote_charge)
    having sum(amount) > 0;
    renewed := renewed + 1;
  end loop;
  -- What is left over pays the months that begin today. Not earlier ones: the coach may have taken a mark back.
  perform private.settle(client_email, coach_email, array_agg(id)) from client_payments
  where period_start = current_date and not paid and not is_dropped group by client_email, coach_email;
  return renewed;
end $$;
