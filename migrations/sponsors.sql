-- Coaches who refer people to the platform, and the payments that came in from these people. A coach's share is stored
-- in their row of `coaches`.

create table if not exists presenter_referrals (
  id              bigint generated always as identity primary key,
  presenter_email text not null,
  referred_name   text,
  referred_email  text not null,
  created_at      timestamptz not null default now()
);
create index if not exists idx_presenter_referrals on presenter_referrals (presenter_email);
call private.people_write('presenter_referrals');

create table if not exists presenter_payments (
  id              bigint generated always as identity primary key,
  presenter_email text not null,
  referred_email  text not null,
  amount          numeric(12,2) not null,
  kind            text not null default 'recurring',     -- first: the first package; recurring: a later month
  pay_month       date not null default (now() at time zone 'Asia/Jerusalem')::date,
  note            text,
  created_at      timestamptz not null default now()
);
create index if not exists idx_presenter_payments on presenter_payments (presenter_email, pay_month desc);
call private.people_write('presenter_payments', a_day => 3000);

create policy pr_admin_all on presenter_referrals for all to signed_in using (
  (select is_staff()));

create policy pp_admin_all on presenter_payments for all to signed_in using (
  (select is_staff()));

/* Removes a referred person and all payments that came in from them. Returns the number of payments, or null if the
   person was already removed. */
create or replace function remove_presenter_referral(p_id bigint) returns int
language sql set search_path = public, pg_temp as $$
  with person as (delete from presenter_referrals where id = p_id returning *),
  paid as (
    delete from presenter_payments p using person
    where (p.presenter_email, p.referred_email) = (person.presenter_email, person.referred_email) returning 1)
  select (select count(*) from paid)::int from person
$$;
grant execute on function remove_presenter_referral(bigint) to signed_in;
