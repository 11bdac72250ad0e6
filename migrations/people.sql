-- Who is who: coaches, their trainees, and the coaches who work in a studio. Also the sets of trainees that a caller can
-- reach, which the row rules of all other tables use.
--
-- People are identified by their e-mail address alone. Addresses are stored in lower case and compared exactly.

/* Returns an address as it is stored and as sign-in reads it: in lower case, without the spaces around it and the
   invisible characters that copied text brings along. */
create or replace function private.plain_address(typed text) returns text
language sql immutable as $$
  select lower(btrim(regexp_replace(typed, '[\u00ad\u061c\u180e\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]', '', 'g'),
                     E' \t\n\r\u00a0\u2002\u2003\u2009\u202f\u3000'))
$$;

/* Returns whether a text looks like an address: one at sign, a dot after it, and no spaces. */
create or replace function private.is_address(address text) returns boolean
language sql immutable as $$
  select coalesce(
    address ~ '^[^@\s<>",;]+@[^@\s<>",;]+\.[^@\s<>",;]+$' and address !~ '[\u00a0\u2000-\u200a\u202f\u3000]', false)
$$;

create table if not exists coaches (
  id                       bigint generated always as identity primary key,
  email                    text not null unique check (email = lower(email)),
  name                     text,
  phone                    text,
  whatsapp_number          text,                           -- preferred to phone if set
  -- pending: waits for the owner · regular (or empty): can only read; for deputies and studio coaches
  -- senior: has trainees · studio_owner: senior with a studio · admin: also manages the shared exercises
  role                     text,
  created_at               timestamptz not null default now(),
  updated_at               timestamptz not null default now(),
  plans                    jsonb,                          -- sale plans shown to trainees
  plan_prices              jsonb not null default '{}',    -- {"ליווי חודשי": 400}, in shekels

  logo_url                 text,
  cover_url                text,
  brand_color              text,
  tagline                  text,
  app_name                 text,
  app_icon_url             text,                           -- the icon with its frame
  icon_src_url             text,                           -- as uploaded, so that a new frame isn't drawn over an old one
  icon_frame_color         text,

  acq_source               text,                           -- friend, sponsor, ads
  acq_ref                  text,
  referral_code            text,                           -- can be set only once
  referred_by_code         text,
  referral_rewarded        boolean not null default false,
  referral_enabled         boolean not null default false,
  referral_reward          text,

  is_presenter             boolean not null default false,
  presenter_first_pct      numeric(6,2) not null default 0,
  presenter_recurring_pct  numeric(6,2) not null default 0,
  presenter_recurring_type text not null default 'cash',   -- cash, tokens

  biz_number               text,
  biz_type                 text default 'exempt',          -- exempt, licensed
  biz_address              text,
  biz_phone                text,
  vat_rate                 numeric(5,2) default 18,

  autopilot_active         boolean,
  autopilot_until          timestamptz,
  autopilot_plan           text,                           -- the last purchase, such as 24h

  recommended_rank         int,                            -- empty: not recommended to self-serve trainees
  recommended_note         text
);
create unique index if not exists uq_coaches_referral_code on coaches (referral_code) where referral_code is not null;
create index if not exists idx_coaches_acq_source on coaches (acq_source);
create index if not exists idx_coaches_recommended on coaches (recommended_rank) where recommended_rank is not null;
call private.people_write('coaches');

create table if not exists clients (
  email                text not null constraint idx_clients_email primary key check (email = lower(email)),
  name                 text,
  phone                text,
  coach_email          text,                               -- for a self-serve trainee: the platform's owner
  created_at           timestamptz not null default now(),
  updated_at           timestamptz not null default now(),
  plan_type            text,                               -- "ליווי חודשי" and the like; empty: a manual plan
  coaching_start       date not null,
  coaching_end         date not null,
  coached_since        date,                               -- the first coaching_start: renewals don't move it
  periods              int not null default 1,             -- how many periods there were, with this one (payments.sql)
  -- The months of this period: those of the plan, or more that had begun under a longer one. Null: a manual plan.
  period_months        int,
  has_own_dates        boolean not null default true,      -- false: the dates are those of the previous coach
  -- The period was over when the coach added the trainee, and still is.
  was_over             boolean not null default false,
  -- Whether the coach only asks to train this person. Nothing opens to the coach until the person agrees (arrivals.sql).
  is_asked             boolean not null default false,

  gender               text,                               -- male, female
  goal                 text,                               -- mass, cut, recomp, peak_week, powerlifting
  age                  int,
  height               int,                                -- cm
  current_weight       numeric,                            -- kg, as last weighed, typed or read from the phone
  body_fat             numeric,
  activity_level       text,                               -- sedentary, light, moderate, high, athlete
  enhancement_status   text,                               -- natural, enhanced, peptides
  target_calories      numeric,
  target_protein       numeric,
  target_carbs         numeric,
  target_fat           numeric,
  target_water         numeric,                            -- litres
  injuries             jsonb default '[]',                 -- [{note, by: coach | client, at}]
  peak_week_start      date,
  stage_date           date,
  period_active        boolean,
  period_updated_at    timestamptz,
  last_seen            timestamptz,
  acq_source           text,                               -- friend, instagram, gym

  frozen_until         date,                               -- last day of the freeze
  freeze_blocked_until date,                               -- no new freeze through this day, unless the coach insists
  training_cycle_start date,
  deload               jsonb,                              -- {start_date}
  cardio_daily_min     int,
  checkin_day          smallint constraint clients_checkin_day_range check (checkin_day between 0 and 6), -- 0: Sunday

  subscription_price   numeric(10,2)                       -- per month; empty: the coach's price list, 0: free
                       check (subscription_price >= 0 and subscription_price < 'NaN'),
  auto_renew           boolean not null default false,
  last_auto_renew_at   date,

  client_type          text default 'coaching',            -- coaching (also empty), studio, both, freelancer
  studio_owner_email   text,
  sessions_remaining   int default 0,
  no_show_count        int not null default 0,

  referral_code        text,                               -- can be set only once
  referred_by_code     text,
  winback_sent_at      timestamptz,

  -- what the nightly jobs have already sent
  renewal_nudge_end    date,
  renewal_nudge_card   boolean not null default false,
  period_end_push      date,
  charge_push_at       date,
  checkin_push_at      date,

  -- the self-serve track
  freelancer_status    text,                               -- pending, active, expired, rejected
  freelancer_plan      text,                               -- m1, m3, m6
  pending_since        date,
  freelancer_since     date,
  tokens_balance       int,                                -- empty for coached trainees
  waiver_signed_at     timestamptz,
  waiver_version       text,

  unfrozen_at          timestamptz,                        -- when a freeze was last ended early
  -- Since when declarations and photos are open to the coach. Null: the person has never trained with this coach.
  agreed_at            timestamptz,
  -- The self-serve plan that runs, while `freelancer_plan` is one that the trainee asks for.
  running_plan         text
);
create index if not exists idx_clients_coach on clients (coach_email);
create index if not exists idx_clients_studio on clients (studio_owner_email) where studio_owner_email is not null;
create index if not exists idx_clients_acq_source on clients (acq_source);
create index if not exists idx_clients_type on clients (client_type) where client_type is not null;
create unique index if not exists uq_clients_referral_code on clients (referral_code) where referral_code is not null;

-- The plan, price and dates before the present period began. Null if no renewal can be taken back (payments.sql).
alter table clients add column if not exists earlier_period jsonb;
-- Up to version 1.1.0: the coaching renewed automatically until the coach entered an earlier end. Installed phone apps still
-- write it.
alter table clients add column if not exists would_renew boolean not null default false;
-- The day of the request for a self-serve track that nobody answered in time, once the person was mailed so.
alter table clients add column if not exists lapse_told date;

call private.people_write('clients', a_day => 1000, but => '
  period_months, has_own_dates, was_over, earlier_period, unfrozen_at, is_asked, agreed_at, waiver_signed_at, waiver_version, running_plan,
  last_auto_renew_at, renewal_nudge_end, renewal_nudge_card, period_end_push, charge_push_at, checkin_push_at, lapse_told',
  names => 'email, coach_email, studio_owner_email'); -- guards.sql protects these

drop procedure if exists private.keep_first_day(clients, clients);

create table if not exists studio_coaches (
  id                 bigint generated always as identity primary key,
  studio_owner_email text not null,
  coach_email        text not null,
  status             text not null default 'active',
  created_at         timestamptz not null default now(),
  unique (studio_owner_email, coach_email)
);
create index if not exists idx_studio_coaches_coach on studio_coaches (coach_email);

/* Returns whether this row is only a request for the self-serve track. Anybody can send one, with any address. Once
   approved, people stay trainees, also if the owner coaches them from then on. So do those who had a coach before. */
create or replace function private.is_open_request(c clients) returns boolean
language sql stable as $$
  select c.freelancer_status is not null and c.freelancer_since is null and c.client_type is distinct from 'freelancer'
    and c.agreed_at is null
    and coalesce(c.coach_email, '') in ('', (select lower(admin_email) from private.settings))
$$;

/* Returns whether somebody works in the coach panel, in any role. */
create or replace function private.has_panel(p_email text) returns boolean
language plpgsql stable as $$
begin
  return exists (select from coaches where email = p_email) or private.is_owner(p_email)
    or exists (select from coach_deputies where deputy_email = p_email and agreed_at is not null);
end $$;

/* Returns whether somebody with this row trains here. */
create or replace function private.trains(c clients) returns boolean
language sql stable as $$ select not c.is_asked and not private.is_open_request(c) $$;

/* Returns whether a trainee pays for a period of coaching. Members who only hold a studio's punch card pay for workouts:
   the plan and the dates in their row mean nothing. Neither do the dates of a previous coach or track, until the present
   coach enters a plan or dates. `hasPeriod` in domain/coaching-period.ts is the same. */
create or replace function private.has_period(c clients) returns boolean
language sql immutable as
$$ select c.client_type is distinct from 'studio' and (c.has_own_dates or c.plan_type <> '') is true $$;

-- Coaches and studios with whom somebody trained before. What they wrote about the trainee stays with them, and the trainee
-- keeps what they logged. People who never had a coach are remembered under their own address.
create table if not exists private.former_coaches (
  client_email text not null,
  coach_email  text not null,
  left_at      timestamptz not null default now(),
  -- Since when declarations and photos were open to this coach. Null: never, for example because it was only their studio.
  agreed_at    timestamptz,
  primary key (client_email, coach_email)
);

/* Remembers that somebody no longer trains with this coach or studio. `was` is their row until now. Nothing is remembered of
   a coach who only asked. */
create or replace function private.leave_coach(was clients, p_coach text) returns void
language sql as $$
  insert into private.former_coaches (client_email, coach_email, agreed_at)
  select was.email, p_coach,
    case p_coach when coalesce(nullif(was.coach_email, ''), was.studio_owner_email) then was.agreed_at end
  where p_coach <> '' and was.agreed_at is not null
  on conflict (client_email, coach_email) do update set left_at = now(), agreed_at = excluded.agreed_at
  where excluded.agreed_at is not null
$$;

/* Returns the name under which others see somebody. */
create or replace function private.shown_name(p_name text, p_email text) returns text
language sql immutable as $$ select coalesce(nullif(btrim(p_name), ''), split_part(p_email, '@', 1)) $$;

/* Returns whether somebody works as a coach here. People who have only signed up, or whom the owner removed, don't. */
create or replace function private.is_coach(p_email text) returns boolean
language sql stable as $$
  select exists (select from coaches where email = p_email and role is distinct from 'pending') or private.is_owner(p_email)
$$;

/* Returns the caller's address while they work as a coach, or else null. Rows of trainees still name a coach who was
   removed. So rules use this function for what others wrote, and caller_email() only for what the coach wrote. */
create or replace function as_coach() returns text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp as
$$ begin return case when private.is_coach(caller_email()) then caller_email() end; end $$;
grant execute on function as_coach() to signed_in;

/* Signs what a coach writes about a trainee with the coach's own address. Any other coach named there could read it. */
create or replace function private.sign_as_coach() returns trigger
language plpgsql as $$
begin
  if not is_admin() then new.coach_email := caller_email(); end if;
  return new;
end $$;

-- The people whom the caller can reach. Rules ask `client_email in (select my_trainees())`, so the set is computed once
-- per query. A condition that depends on the row would run once per row, and take seconds for a long list. These
-- functions are in plpgsql because it keeps their plans between queries.

/* Returns the caller's own trainees. */
create or replace function my_trainees() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 100 as $$
begin
  return query select email from clients c where coach_email = as_coach() and not c.is_asked;
end $$;

/* Returns those of the caller's trainees who had another coach before, with that coach. */
create or replace function former_coaches() returns table (coach_email text, client_email text)
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 5 as $$
begin
  return query
    select f.coach_email, f.client_email
    from private.former_coaches f
    join clients c on c.email = f.client_email
    where c.coach_email = as_coach() and not c.is_asked and f.coach_email <> caller_email();
end $$;

/* Returns the caller's coach. People who have only asked for the self-serve track have none until the owner approves
   them. A coach whom the owner removed is still returned: what they wrote for their trainees stays theirs until another
   coach takes over. But a removed coach is no longer their own coach. */
create or replace function my_coach() returns text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp as $$
begin
  return (select nullif(coach_email, '') from clients c
          where email = caller_email() and private.trains(c) and (coach_email <> email or private.is_coach(email)));
end $$;

/* Returns the coach whom a trainee can reach by phone, or null if the coach no longer works here. Server functions know
   the trainee only by address. */
create or replace function coach_of(p_trainee text) returns text
language sql stable parallel safe security definer set search_path = public, pg_temp as $$
  select coach_email from clients c
  where email = p_trainee and private.trains(c) and private.is_coach(coach_email)
$$;
grant execute on function coach_of(text) to server;

/* Returns the caller's coach if that coach still works here, or else null. */
create or replace function my_working_coach() returns text
language sql stable parallel safe security definer set search_path = public, pg_temp as
$$ select coach_of(caller_email()) $$;
grant execute on function my_working_coach() to signed_in;

/* Returns whether the caller trains here. */
create or replace function is_trainee() returns boolean
language sql stable parallel safe security definer set search_path = public, pg_temp as
$$ select exists (select from clients c where email = caller_email() and private.trains(c)) $$;

/* Returns whether somebody runs a studio. It is closed once the platform's owner has given them another role or removed
   them. */
create or replace function private.has_studio(p_email text) returns boolean
language sql stable as $$ select exists (select from coaches where email = p_email and role = 'studio_owner') $$;

/* Returns the members of the caller's own studio. */
create or replace function my_studio_members() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 100 as $$
begin
  return query
    select email from clients c
    where studio_owner_email = caller_email() and not c.is_asked and private.has_studio(caller_email());
end $$;

/* Returns the members of the studios where the caller is an active coach. */
create or replace function studio_trainees() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 100 as $$
begin
  return query
    select email from clients c where studio_owner_email in (select coached_studios()) and not c.is_asked;
end $$;

/* Returns whether the caller may take on trainees and deputies. Anybody can sign up as a coach, but the owner decides
   who is one. */
create or replace function is_senior() returns boolean
language sql stable parallel safe security definer set search_path = public, pg_temp as $$
  select is_admin() or exists (
    select from coaches where email = caller_email() and role in ('senior', 'studio_owner', 'admin'))
$$;

/* Returns whether the caller is the owner, or a coach with the role admin, who also manages the shared
   libraries and forms. */
create or replace function is_staff() returns boolean
language sql stable parallel safe security definer set search_path = public, pg_temp as
$$ select is_admin() or exists (select from coaches where email = caller_email() and role = 'admin') $$;

grant execute on function my_trainees(), former_coaches(), my_coach(), is_trainee(), my_studio_members(), studio_trainees(),
  is_senior(), is_staff() to signed_in;

-- Procedures with their owner's rights bypass all row rules, so they first check who is calling.

/* Returns the caller's address. Throws if there is none. */
create or replace function private.must_be_signed_in() returns text
language plpgsql stable as $$
begin
  if caller_email() is null then raise exception 'לא מזוהה'; end if;
  return caller_email();
end $$;

/* Throws unless the caller is the trainee's coach or the platform's owner. */
create or replace function private.must_be_coach_of(p_client text) returns void
language plpgsql stable as $$
begin
  perform private.must_be_signed_in();
  if not exists (select from clients c
                 where email = p_client and (coach_email = as_coach() and not c.is_asked or is_admin())) then
    raise exception 'אין הרשאה למתאמן הזה';
  end if;
end $$;

/* Throws unless the caller is the platform's owner. */
create or replace function private.must_be_owner(p_refusal text) returns void
language plpgsql stable as $$
begin
  perform private.must_be_signed_in();
  if not is_admin() then raise exception '%', p_refusal; end if;
end $$;

-- Trainees. The rule for deputies is in deputies.sql. PostgreSQL checks a table's rules from the last name to the first
-- and stops when one allows the row, so the most common case has the last name in the alphabet.
create policy cl_trainee_and_coach_sel on clients for select to signed_in using (
  email = (select caller_email()) or coach_email = (select as_coach()) or (select is_admin()));

create policy cl_ins on clients for insert to signed_in with check (
  coach_email = (select caller_email()) and (select is_senior()) or (select is_admin()));

create policy cl_upd on clients for update to signed_in using (
  coach_email = (select as_coach()) or email = (select caller_email()) or (select is_admin()));

create policy cl_del on clients for delete to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));

-- Coaches.

/* Returns the coaches with whom the caller trains or works. Nobody else may read their rows, which hold their prices and
   often the number of their identity card. */
create or replace function my_coaches() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 5 as $$
begin
  return query
    select my_coach() union select my_seniors() union select coached_studios()
    union select deputy_email from coach_deputies where senior_email = as_coach() and agreed_at is not null
    union select coach_email from studio_coaches where studio_owner_email = as_coach();
end $$;
grant execute on function my_coaches() to signed_in;

create policy co_sel on coaches for select to signed_in using (
  email = (select caller_email()) or (select is_admin()) or email in (select my_coaches()));

create policy co_ins on coaches for insert to signed_in with check (
  email = (select caller_email()) and role = 'pending' or (select is_admin()));

create policy co_upd on coaches for update to signed_in using (
  email = (select caller_email()) or (select is_admin()));

create policy co_del on coaches for delete to signed_in using ((select is_admin()));

-- Coaches of a studio. Only the server adds or changes them, after the coach was asked. Otherwise a studio's owner could
-- claim anybody's account.
create policy sc_sel on studio_coaches for select to signed_in using (
  studio_owner_email = (select caller_email()) or coach_email = (select caller_email()) or (select is_admin()));

create policy sc_del on studio_coaches for delete to signed_in using (
  studio_owner_email = (select caller_email()) or (select is_admin()));

/* Records the trainee's visit. Their app calls this at every start. Returns false while a coach only asks to train them. */
create or replace function update_own_last_seen() returns boolean
language sql security definer set search_path = public, pg_temp as $$
  update clients set last_seen = case when is_asked then last_seen else now() end
  where email = caller_email() returning not is_asked
$$;
grant execute on function update_own_last_seen() to signed_in, server;
