-- The package that a trainee bought from their coach: months, meetings, the price, and how much of it is paid. The
-- newest row is the current one.

create table if not exists client_packages (
  id             bigint generated always as identity primary key,
  client_email   text not null,
  coach_email    text not null,
  plan_months    int,
  start_date     date,
  end_date       date,
  sessions_total int default 0,                        -- 0: unlimited
  sessions_used  int default 0,
  amount_total   int default 0,                        -- shekels
  amount_paid    int default 0,
  notes          text,
  status         text,                                 -- pending, active, expiring, expired: set by a trigger
  created_at     timestamptz not null default now(),
  entry          uuid,
  updated_at     timestamptz not null default now(),
  months_paid    numeric(12,2) not null default 0      -- the sum of its months that are marked as paid: set by a trigger
);
create index if not exists idx_packages_client on client_packages (client_email, created_at desc);
create index if not exists idx_packages_coach on client_packages (coach_email);
create unique index if not exists idx_client_packages_once on client_packages (coach_email, entry);
call private.people_write('client_packages', a_day => 3000);
create or replace trigger trg_written_state before update on client_packages
  for each row execute function private.written_now();

/* Returns whether a month begins during a package. Coaches type the dates, so it may begin three days earlier. */
create or replace function private.is_in_package(p client_packages, begins date) returns boolean
language sql immutable as $$ select (begins + 3 >= p.start_date) is not false and (begins < p.end_date) is not false $$;

/* Sets a package's status from its dates and payments, and the sum of its paid months. Renewals and freezes move the end of
   the coaching, but not the package's, so the later one counts. The triggers below and the nightly renewals update the rows
   whose status changes for other reasons than a change of the package. */
create or replace function fn_package_status() returns trigger
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  ends constant date := case when new.end_date is not null then greatest(new.end_date, (
    select coaching_end from clients c
    where (email, coach_email) = (new.client_email, new.coach_email) and private.has_period(c))) end;
  has_paid_months boolean;                             -- whether those that have begun are all paid or dropped
begin
  select coalesce(sum(amount) filter (where paid), 0),
         bool_and(paid or is_dropped) filter (where period_start <= current_date)
  into new.months_paid, has_paid_months from client_payments
  where (client_email, coach_email) = (new.client_email, new.coach_email) and private.is_in_package(new, period_start)
    and not exists ( -- a month counts for one package: the later one
      select from client_packages other
      where (client_email, coach_email) = (new.client_email, new.coach_email) and private.is_in_package(other, period_start)
        and (coalesce(start_date, '-infinity'), id) > (coalesce(new.start_date, '-infinity'), new.id));
  new.status := case
    when ends < current_date then 'expired'
    -- The coach may mark the months in the payment schedule instead.
    when new.amount_total > 0 and coalesce(new.amount_paid, 0) <= 0 and has_paid_months is not true then 'pending'
    when ends < current_date + 7 then 'expiring'
    else 'active'
  end;
  return new;
end $$;

create or replace trigger trg_package_status before insert or update on client_packages
  for each row execute function fn_package_status();

/* Computes a trainee's other packages again: months may count for this one now, or for them again. */
create or replace function private.share_months() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  package constant client_packages := case tg_op when 'DELETE' then old else new end;
begin
  update client_packages set status = status
  where (client_email, coach_email) = (package.client_email, package.coach_email) and id <> package.id;
  return null;
end $$;

create or replace trigger trg_share_months after insert or delete or update of start_date, end_date on client_packages
  for each row execute function private.share_months();

/* Computes the status of a trainee's packages again after a month was paid or dropped. */
create or replace function private.refresh_packages() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  update client_packages set status = status where (client_email, coach_email) = (new.client_email, new.coach_email);
  return null;
end $$;

/* The same after a trainee's period has changed. */
create or replace procedure private.follow_period(new clients)
language sql security definer set search_path = public, pg_temp as $$
  update client_packages set status = status where (client_email, coach_email) = (new.email, new.coach_email)
$$;

create policy pkg_own_sel on client_packages for select to signed_in using (
  client_email = (select caller_email()));

-- Former coaches can still read and delete their rows, but can't write anything new. This rule holds for all money
-- between a coach and a trainee.
create policy pkg_coach on client_packages for all to signed_in
  using (coach_email = (select caller_email()) or (select is_admin()))
  with check (
    coach_email = (select caller_email()) and client_email in (select my_trainees()) or (select is_admin()));

/* Adds meetings held or money paid to a package's current numbers. Returns the package, or no row if the caller may
   not change it. */
create or replace function add_to_package(p_id bigint, p_sessions int default 0, p_paid int default 0)
returns setof client_packages
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  if coalesce(p_sessions, 0) < 0 or coalesce(p_paid, 0) < 0 or coalesce(p_sessions, 0) + coalesce(p_paid, 0) = 0 then
    raise exception 'הכנס סכום תקין';
  end if;
  return query update client_packages set
    sessions_used = coalesce(sessions_used, 0) + coalesce(p_sessions, 0),
    amount_paid = greatest(amount_paid, 0, case when p_paid > 0 then round(months_paid) end) + coalesce(p_paid, 0)
  where id = p_id and (coach_email = me and client_email in (select my_trainees()) or is_admin())
  returning *;
end $$;
grant execute on function add_to_package(bigint, int, int) to signed_in;
