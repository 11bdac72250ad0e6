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
call private.people_write('coach_sales', a_day => 300, but => 'closed_at',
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

-- Leads may hold what strangers have written about their health. Income stays: the coach can only empty its note and phone.
create policy sale_del on coach_sales for delete to signed_in using (
  status = 'lead' and (coach_email = (select as_coach()) or (select is_admin())));

/* Deletes the copies of a lead's notes in the coach's bell with the lead. For a day, others with the same number join it. */
create or replace function private.forget_lead() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from coach_notifications
  where coach_email = old.coach_email and data ->> 'kind' = 'new_lead' and data ->> 'phone' = old.lead_phone
    and created_at between old.created_at and old.created_at + interval '1 day 1 minute';
  return null;
end $$;

create or replace trigger trg_forget_lead after delete on coach_sales
  for each row when (old.lead_phone <> '') execute function private.forget_lead();
create or replace trigger trg_forget_lead_note after update of lead_phone, lead_note on coach_sales
  for each row when (old.lead_phone <> '' and (coalesce(new.lead_phone, '') = ''
    or old.lead_note <> '' and coalesce(new.lead_note, '') = ''))
  execute function private.forget_lead();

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

/* Returns whether one of the entries of a list is this one. */
create or replace function private.has_entry(list text, entry text, separator text) returns boolean
language sql immutable as $$ select strpos(separator || list || separator, separator || entry || separator) > 0 $$;

/* Returns the digits that a phone number has however it is written: "+972 52-555 0123" and "052 5550123" both give
   0525550123. */
create or replace function private.phone_digits(phone text) returns text
language sql immutable as $$
  select regexp_replace(regexp_replace(phone, '^\s*00|\D', '', 'g'), '^9720?|^(?=5\d{8}$)', '0')
$$;

/* Stores a lead that a visitor left on the public site. Several people may share a phone number: another name or note joins
   the lead that this number left within the last day, if it is still open. Returns the lead's phone number, as it was first
   written, by which the notice finds the lead. Returns null if name and note are in it already, so a double press
   adds nothing. */
create or replace function add_web_lead(p_coach text, p_name text, p_phone text, p_note text) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  note  constant text := nullif(btrim(p_note), '');
  lead  coach_sales;
  entry text;
  notes text;
begin
  perform pg_advisory_xact_lock(hashtextextended(concat_ws(' ', 'lead', p_coach, private.phone_digits(p_phone)), 0));
  for lead in
    select * from coach_sales
    where coach_email = p_coach and status = 'lead' and created_at > now() - interval '1 day'
      and private.phone_digits(lead_phone) = private.phone_digits(p_phone)
    order by id
  loop
    -- The notes of the first person have no name before them.
    entry := case when starts_with(lead.client_name || ', ', p_name || ', ') then note else p_name || ': ' || note end;
    if private.has_entry(lead.client_name, p_name, ', ')
      and (entry is null or private.has_entry(lead.lead_note, entry, E'\n')) then
      return null;
    end if;
  end loop;
  -- `lead` is still the newest one, or null if there was none.
  notes := concat_ws(E'\n', lead.lead_note, entry);
  if length(notes) <= 1000 and octet_length(lead.client_name || p_name) <= 500 then
    update coach_sales set lead_note = nullif(notes, ''), client_name = case
      when private.has_entry(client_name, p_name, ', ') then client_name else concat_ws(', ', client_name, p_name) end
    where id = lead.id;
    return lead.lead_phone;
  else
    insert into coach_sales (coach_email, client_email, client_name, lead_phone, lead_note, status, source)
    values (p_coach, '', p_name, p_phone, nullif(p_note, ''), 'lead', 'chat');
    return p_phone;
  end if;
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

/* Returns a referral code as people may type it: 0 and O are the same, and so are 1 and I. */
create or replace function private.typed_code(code text) returns text
language sql immutable as $$ select translate(upper(regexp_replace(code, '\s', '', 'g')), 'OI', '01') $$;

/* Returns a typed referral code as its owner has it (`p_codes`: the codes that count), or refuses it. */
create or replace function private.known_code(p_typed text, p_codes text[]) returns text
language plpgsql as $$
declare
  found_code text := (
    select code from unnest(p_codes) code where private.typed_code(code) = private.typed_code(p_typed)
    order by upper(code) <> upper(regexp_replace(p_typed, '\s', '', 'g')) limit 1);
begin
  if btrim(p_typed) = '' then return null; end if;
  if found_code is null then
    raise exception 'קוד ההפניה "%" לא מוכר. בדוק אותו, או השאר את השדה ריק.', left(btrim(p_typed), 20);
  end if;
  return found_code;
end $$;

/* A new trainee's referral code is that of another trainee of this coach. */
create or replace procedure private.find_referrer(inout new clients)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.referred_by_code := private.known_code(new.referred_by_code, array(
    select referral_code from clients where coach_email = new.coach_email and email <> new.email and referral_code <> ''));
end $$;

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
