-- A coach's business besides payments for coaching: leads, other income, expenses, and trainees who refer friends.

-- Leads, deals, and income that the coach entered by hand. Revenue counts the rows with status `paid` or `manual`.
create table if not exists coach_sales (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  client_email text,                                   -- '' for a lead from the web, 'manual' for manual income
  client_name  text,
  plan_months  int default 0,
  plan_price   int default 0,                          -- shekels
  status       text not null default 'lead' check (status in ('lead', 'paid', 'manual')),
  lead_phone   text,
  lead_note    text,
  source       text,                                   -- chat, pricing, manual
  created_at   timestamptz not null default now(),
  closed_at    timestamptz                             -- when it became income; null for a lead
);
create index if not exists idx_sales_coach on coach_sales (coach_email, created_at desc);
create index if not exists idx_sales_client on coach_sales (client_email);
call private.people_write('coach_sales', but => 'closed_at',
  changes => 'client_name, plan_months, plan_price, status, lead_phone, lead_note');

/* Income belongs to the month in which the sale was closed, not to that in which the trainee asked. */
create or replace function private.close_sale() returns trigger
language plpgsql as $$
begin
  new.closed_at := case when new.status = 'lead' then null when tg_op = 'INSERT' then new.created_at else now() end;
  return new;
end $$;

create or replace trigger trg_close_sale before insert on coach_sales for each row execute function private.close_sale();
create or replace trigger trg_close_lead before update on coach_sales
  for each row when (old.status is distinct from new.status) execute function private.close_sale();

create or replace trigger trg_sign_as_trainee before insert on coach_sales
  for each row when (current_user = 'signed_in' and new.client_email = caller_email())
  execute function private.sign_as_trainee();

create policy sale_sel on coach_sales for select to signed_in using (
  coach_email = (select as_coach()) or client_email = (select caller_email()) or (select is_admin()));

-- A trainee can ask their own coach to renew, which adds a lead. A coach can name only their own trainees, because the
-- named trainee can read the row.
create policy sale_ins on coach_sales for insert to signed_in with check (
  coach_email = (select as_coach())
    and (coalesce(client_email, '') in ('', 'manual') or client_email in (select my_trainees()))
  or (select is_admin())
  or client_email = (select caller_email()) and coach_email = (select my_coach()) and status = 'lead');

create policy sale_upd on coach_sales for update to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));

/* Adds income that a coach entered by hand, dated to the day they chose. */
create or replace function add_income(p_description text, p_amount int, p_day date default null) returns coach_sales
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me     constant text := private.must_be_signed_in();
  income coach_sales;
begin
  if as_coach() is null then raise exception using errcode = '42501', message = 'אין הרשאה'; end if;
  if coalesce(btrim(p_description), '') = '' then raise exception 'יש להזין תיאור'; end if;
  if coalesce(p_amount, 0) < 1 then raise exception 'יש להזין סכום תקין'; end if;
  insert into coach_sales (coach_email, client_email, client_name, plan_price, status, created_at)
  values (me, 'manual', btrim(p_description), p_amount, 'manual', coalesce(p_day::timestamp at time zone 'UTC', now()))
  returning * into income;
  return income;
end $$;
grant execute on function add_income(text, int, date) to signed_in;

/* Stores a lead that a visitor left on the public site. Returns false if the same phone number left one within the last
   day that is still open, so a double press adds only one lead. */
create or replace function add_web_lead(p_coach text, p_name text, p_phone text, p_note text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform pg_advisory_xact_lock(hashtextextended(concat_ws(' ', 'lead', p_coach, p_phone), 0));
  if exists (
    select from coach_sales
    where coach_email = p_coach and lead_phone = p_phone and status = 'lead' and created_at > now() - interval '1 day'
  ) then
    return false;
  end if;
  insert into coach_sales (coach_email, client_email, client_name, lead_phone, lead_note, status, source)
  values (p_coach, '', p_name, p_phone, nullif(p_note, ''), 'lead', 'chat');
  return true;
end $$;
grant execute on function add_web_lead(text, text, text, text) to server;

-- A coach's private bookkeeping. Nobody else can read it, not even the platform's owner.
create table if not exists coach_expenses (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  expense_date date not null default (now() at time zone 'Asia/Jerusalem')::date,
  category     text,
  description  text,
  amount       numeric(12,2) not null check (amount >= 0 and amount < 'NaN'),
  created_at   timestamptz not null default now()
);
create index if not exists idx_expenses_coach on coach_expenses (coach_email, expense_date desc);
call private.people_write('coach_expenses');

create policy exp_own on coach_expenses for all to signed_in using (coach_email = (select caller_email()));

-- Trainees who referred another trainee. Both get a gift from their coach.
create table if not exists referrals (
  id             bigint generated always as identity primary key,
  coach_email    text not null,
  referrer_email text not null,
  referee_email  text not null unique,                 -- a trainee can be referred only once
  referee_name   text,
  status         text not null default 'pending',      -- pending, rewarded
  reward_note    text,
  created_at     timestamptz not null default now(),
  rewarded_at    timestamptz
);
create index if not exists idx_referrals_coach on referrals (coach_email, status);
create index if not exists idx_referrals_referrer on referrals (referrer_email);
call private.people_write('referrals', changes => 'status, reward_note, rewarded_at');

/* Credits the trainee whose code the coach entered for a new one. */
create or replace procedure private.keep_referral(new clients)
language sql security definer set search_path = public, pg_temp as $$
  insert into referrals (coach_email, referrer_email, referee_email, referee_name)
  select coach_email, email, new.email, new.name from clients
  where coach_email = new.coach_email and referral_code = new.referred_by_code and email <> new.email
  on conflict do nothing
$$;

create policy ref_sel on referrals for select to signed_in using (
  referrer_email = (select caller_email()) or referee_email = (select caller_email()));

create policy ref_coach on referrals for all to signed_in
  using (coach_email = (select caller_email()) or (select is_admin()));

-- Coaches whom the owner removed can still read theirs.
create policy ref_upd on referrals as restrictive for update to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));
create policy ref_del on referrals as restrictive for delete to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));

-- Either of the two may have left when the coach rewards the other.
create policy ref_ins on referrals as restrictive for insert to signed_in with check (
  referrer_email in (select my_trainees()) and referee_email in (select my_trainees()) or (select is_admin()));
