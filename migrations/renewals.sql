-- The nightly renewal of trainees whose coaching continues automatically.

/* Returns whether a trainee's coaching continues automatically after the period, so that the app and the AI stay open. It
   needs a coach who works here and whom the trainee can pay. */
create or replace function private.has_auto_renewal(c clients) returns boolean
language sql stable as $$
  select c.auto_renew and not c.is_asked
    and private.has_period(c) and plan_months(c.plan_type) is not null
    and private.is_coach(c.coach_email)
    and coalesce(c.frozen_until < (now() at time zone 'Asia/Jerusalem')::date, true)
$$;

/* Returns whether the night renews a trainee whose period has ended. If it was over when the trainee was added, it waits: the
   coach may not have noticed. */
create or replace function private.renews(c clients) returns boolean
language sql stable as $$ select private.has_auto_renewal(c) and not c.was_over $$;

-- In version 1.1.0, pages turned the renewal off for coaches who entered a period's last day as its end.
call private.fill_later('a period that ends on its last day renews', each => 'clients', portion => $$
  update clients set auto_renew = true, would_renew = false
  where email = any ($1) and would_renew and coaching_end > (now() at time zone 'Asia/Jerusalem')::date
    and coaching_end + 1 = coaching_start + make_interval(months => period_months)
$$);

/* Starts a new period for a trainee whose last one has ended, and charges it to their account. It starts on the day when the
   last one ended, if that was yesterday, and else today. Returns whether the trainee was renewed. */
create or replace function private.renew(p_client text) returns boolean
language plpgsql set timezone = 'Asia/Jerusalem' as $$
declare
  trainee clients;
  starts  date;
  ends    date;
begin
  select * into trainee from clients c
  where email = p_client and coaching_end < current_date and coalesce(last_auto_renew_at < current_date, true)
    and private.renews(c)
  for no key update;
  if not found then return false; end if;
  -- Under a longer plan, the trainee may have paid for months to come. These come first.
  select max(period_end) into ends from client_payments
  where (client_email, coach_email) = (trainee.email, trainee.coach_email) and paid;
  if ends > current_date then
    update clients set coaching_end = ends where email = trainee.email;
    return false;
  end if;
  starts := case when trainee.coaching_end = current_date - 1 then trainee.coaching_end else current_date end;
  ends := starts + make_interval(months => plan_months(trainee.plan_type));
  update clients set periods = periods + 1, coaching_start = starts, coaching_end = ends, last_auto_renew_at = current_date
  where email = trainee.email;
  -- What the coach has charged by hand before isn't charged again. The morning notification to the trainee finds the
  -- charge by its origin.
  insert into client_debt_transactions
    (client_email, coach_email, type, origin, category, amount, description, txn_date, created_by, for_months)
  select trainee.email, trainee.coach_email, 'charge', 'renewal', 'מנוי', sum(m.amount),
         format('חידוש אוטומטי · %s · %s–%s', trainee.plan_type, to_char(starts, 'DD/MM/YYYY'), to_char(ends, 'DD/MM/YYYY')),
         current_date, 'חידוש אוטומטי', array_agg(m.id order by seq)
  from client_payments m left join client_debt_transactions d on d.id = charge_id
  where (m.client_email, m.coach_email, period) = (trainee.email, trainee.coach_email, trainee.periods + 1)
    and not is_dropped and (d.id is null or d.origin = 'month')
  having sum(m.amount) > 0;
  return true;
end $$;

/* Renews every trainee whose coaching continues automatically, and returns their number. A second run on the same day renews
   nobody. An error with one person's rows undoes only what was done for that person: `failed` says whose it was, and why. */
create or replace function run_auto_renewals(out renewed int, out failed text[])
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  one record;
begin
  renewed := 0;
  -- The status of these packages may change just because time passes. This lets the table's trigger compute it again.
  for one in
    select id, client_email from client_packages
    where status <> 'expired' and (end_date < current_date + 7
      or (client_email, coach_email) in (
        select client_email, coach_email from client_payments where period_start = current_date))
  loop
    begin
      update client_packages set status = status where id = one.id;
    exception when others then
      failed := failed || format('%s (package): %s', one.client_email, sqlerrm);
    end;
  end loop;

  for one in select email from clients where auto_renew and coaching_end < current_date order by email loop
    begin
      if private.renew(one.email) then renewed := renewed + 1; end if;
    exception when others then
      failed := failed || format('%s: %s', one.email, sqlerrm);
    end;
  end loop;

  -- What is left over pays the months that have begun: those of today, and those of a corrected plan or price.
  for one in
    with open as (
      select client_email, coach_email, array_agg(id) as months from client_payments
      where period_start <= current_date and not paid and not is_dropped and not is_unmarked
      group by client_email, coach_email)
    select open.* from open join private.accounts(array(select client_email from open)) using (client_email, coach_email)
    where left_over > 0
  loop
    begin
      perform private.settle(one.client_email, one.coach_email, one.months);
    exception when others then
      failed := failed || format('%s (account): %s', one.client_email, sqlerrm);
    end;
  end loop;
end $$;
