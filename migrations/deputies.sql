-- Deputies: a senior coach lets another coach read some of his trainees and propose changes to their
-- plans. A deputy writes nothing that belongs to the senior or to the trainee.

create table if not exists coach_deputies (
  id           bigint generated always as identity primary key,
  senior_email text not null,
  deputy_email text not null check (deputy_email <> senior_email),
  active       boolean not null default true,   -- off: he reaches nobody; his trainees stay listed for later
  note         text,
  created_at   timestamptz not null default now(),
  unique (senior_email, deputy_email)
);
create index if not exists idx_deputies_deputy on coach_deputies (deputy_email, active);
alter table coach_deputies enable row level security;
-- Empty: he was asked and has not agreed yet. Until then the row gives him nothing and takes nothing from him, and
-- he does not see it.
alter table coach_deputies add column if not exists agreed_at timestamptz default now();
call private.people_write('coach_deputies');

create table if not exists client_deputies (
  id           bigint generated always as identity primary key,
  client_email text not null,
  deputy_email text not null,
  senior_email text not null,                   -- the trainee's coach, who lets the deputy see him
  created_at   timestamptz not null default now(),
  unique (client_email, deputy_email)
);
create index if not exists idx_cldep_deputy on client_deputies (deputy_email);
create index if not exists idx_cldep_senior on client_deputies (senior_email);
alter table client_deputies enable row level security;
call private.people_write('client_deputies');

create table if not exists pending_changes (
  id           bigint generated always as identity primary key,
  senior_email text not null,                   -- who decides: the trainee's coach
  deputy_email text not null,
  client_email text not null,
  kind         text not null,                   -- training_plan, nutrition_plan
  payload      jsonb not null,                  -- the whole plan as the deputy would have saved it
  summary      text,
  status       text not null default 'pending', -- pending, approved, rejected
  note         text,
  created_at   timestamptz not null default now(),
  decided_at   timestamptz
);
create index if not exists idx_pending_senior on pending_changes (senior_email, status, created_at desc);
create index if not exists idx_pending_deputy on pending_changes (deputy_email, created_at desc);
alter table pending_changes add column if not exists charges bigint[]; -- as in training_plans
alter table pending_changes add column if not exists entry uuid;
create unique index if not exists idx_pending_changes_once on pending_changes (deputy_email, entry);
alter table pending_changes enable row level security;
call private.people_write('pending_changes', changes => 'status, note, decided_at');

/* Somebody new, whom his senior brings into the system, begins at once. Whoever has a coach, a panel or an account of
   his own, or works for somebody else, is asked. */
create or replace function private.ask_deputy() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.deputy_email := private.plain_address(new.deputy_email);
  if current_setting('role') = 'signed_in' and (
    exists (select from identity.accounts where email = new.deputy_email)
    or exists (select from coaches where email = new.deputy_email and role is distinct from 'regular')
    or exists (select from clients c where email = new.deputy_email and private.trains(c))
    or exists (select from private.former_coaches where client_email = new.deputy_email)
    or exists (select from coach_deputies where deputy_email = new.deputy_email and senior_email <> new.senior_email)
    or exists (select from studio_coaches where coach_email = new.deputy_email and studio_owner_email <> new.senior_email)
  ) then
    new.agreed_at := null;
  end if;
  return new;
end $$;

drop trigger if exists trg_ask_deputy on coach_deputies;
create trigger trg_ask_deputy before insert on coach_deputies
  for each row execute function private.ask_deputy();

drop trigger if exists trg_keep_deputy on coach_deputies;
drop function if exists private.keep_deputy();

/* A coach whom the owner removes works for nobody any more, and nobody for him. */
create or replace function private.end_deputies() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  update coach_deputies set active = false
  where old.email in (senior_email, deputy_email) and active and agreed_at is not null;
  return null;
end $$;

drop trigger if exists trg_end_deputies on coaches;
create trigger trg_end_deputies after delete on coaches for each row execute function private.end_deputies();

do $$ begin
  if private.first_time('deputies of removed coaches were switched off') then
    update coach_deputies set active = false
    where active and not private.is_coach(senior_email);
  end if;
end $$;

/* The seniors whose active deputy the caller is. */
create or replace function my_seniors() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 5 as $$
begin
  return query
    select senior_email from coach_deputies
    where deputy_email = caller_email() and active and agreed_at is not null;
end $$;

/* The trainees that a deputy sees, with their coaches: shown to him, by a senior who has not switched him off, and who
   is still their coach. What an earlier coach wrote about them is not his to read. */
create or replace function threads_of_deputy(p_deputy text) returns table (coach_email text, client_email text)
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 100 as $$
begin
  return query
    select shown.senior_email, shown.client_email
    from client_deputies shown
    join coach_deputies link using (senior_email, deputy_email)
    join clients c on c.email = shown.client_email and c.coach_email = shown.senior_email
    where shown.deputy_email = p_deputy and link.active and link.agreed_at is not null and not c.is_asked;
end $$;

/* Everybody with whom this coach works: his own trainees, and those that seniors show him. */
create or replace function trainees_of(p_coach text) returns setof text
language sql stable security definer set search_path = public, pg_temp as $$
  select email from clients c where coach_email = p_coach and private.is_coach(p_coach) and not c.is_asked
  union select client_email from threads_of_deputy(p_coach)
$$;
grant execute on function trainees_of(text) to server;

/* The caller's own. */
create or replace function deputy_threads() returns table (coach_email text, client_email text)
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 100 as
$$ begin return query select * from threads_of_deputy(caller_email()); end $$;

create or replace function deputy_trainees() returns setof text
language sql stable parallel safe security definer set search_path = public, pg_temp rows 100 as
$$ select client_email from deputy_threads() $$;

create or replace function is_deputy_client(p_client text) returns boolean
language sql stable parallel safe security definer set search_path = public, pg_temp as
$$ select exists (select from deputy_trainees() as client_email where client_email = p_client) $$;

grant execute on function my_seniors(), deputy_threads(), deputy_trainees(), is_deputy_client(text) to signed_in;

-- A trainee who has moved from one coach to another may have had the same deputy under both. The old
-- coach's row would keep the new one, who cannot see it, from showing the trainee to that deputy.
create or replace function private.drop_former_seniors_row() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  execute format(
    'delete from %I.%I where client_email = $1 and deputy_email = $2
       and senior_email is distinct from (select coach_email from clients where email = $1)',
    tg_table_schema, tg_table_name) using new.client_email, new.deputy_email;
  return new;
end $$;

drop trigger if exists trg_drop_former_seniors_row on client_deputies;
create trigger trg_drop_former_seniors_row before insert on client_deputies
  for each row execute function private.drop_former_seniors_row();

drop policy if exists dep_senior_all on coach_deputies;
create policy dep_senior_all on coach_deputies for all to signed_in
  using (senior_email = (select as_coach()) or (select is_admin()))
  with check (senior_email = (select caller_email()) and (select is_senior()) or (select is_admin()));

drop policy if exists dep_deputy_sel on coach_deputies;
create policy dep_deputy_sel on coach_deputies for select to signed_in using (
  deputy_email = (select caller_email()) and agreed_at is not null);

drop policy if exists cldep_senior_all on client_deputies;
create policy cldep_senior_all on client_deputies for all to signed_in
  using (senior_email = (select as_coach()) or (select is_admin()))
  with check (
    senior_email = (select caller_email()) and client_email in (select my_trainees()) or (select is_admin()));

drop policy if exists cldep_deputy_sel on client_deputies;
create policy cldep_deputy_sel on client_deputies for select to signed_in using (
  deputy_email = (select caller_email()) and senior_email in (select my_seniors()));

-- A deputy proposes only for a trainee he sees, and only to that trainee's coach.
drop policy if exists pc_deputy_ins on pending_changes;
create policy pc_deputy_ins on pending_changes for insert to signed_in with check (
  deputy_email = (select caller_email()) and status = 'pending'
  and client_email in (select deputy_trainees())
  and senior_email = (select coach_email from clients where email = client_email));

drop policy if exists pc_deputy_sel on pending_changes;
create policy pc_deputy_sel on pending_changes for select to signed_in using (
  deputy_email = (select caller_email()) or senior_email = (select as_coach()) or (select is_admin()));

drop policy if exists pc_senior_upd on pending_changes; -- decide_proposal does it

drop policy if exists cl_deputy_sel on clients;
create policy cl_deputy_sel on clients for select to signed_in using (
  email in (select deputy_trainees()));

/* The seniors who asked the caller to be their deputy. */
create or replace function seniors_who_ask() returns table (email text, name text)
language sql stable security definer set search_path = public, pg_temp as $$
  select senior_email, coalesce(nullif(c.name, ''), senior_email)
  from coach_deputies left join coaches c on c.email = senior_email
  where deputy_email = caller_email() and active and agreed_at is null
  order by coach_deputies.id
$$;
grant execute on function seniors_who_ask() to signed_in;

/* All that the coach panel wants to know of deputies when it opens, in one answer: the caller's seniors, those who ask him
   to be their deputy, and the trainees whom they show him; his own deputies, whom he shows to them, and what they propose. */
create or replace function own_team() returns json
language sql stable set search_path = public, pg_temp as $$
  select json_build_object(
    'seniors', (
      select coalesce(json_agg(senior_email), '[]') from coach_deputies where deputy_email = me and active),
    'asking', (select coalesce(json_agg(a), '[]') from seniors_who_ask() a),
    'trainees', (
      select coalesce(json_agg(c order by created_at), '[]') from clients c where email in (select deputy_trainees())),
    'deputies', (
      select coalesce(json_agg(d order by created_at), '[]') from coach_deputies d where senior_email = me),
    'shown', (
      select coalesce(json_agg(json_build_object('client_email', client_email, 'deputy_email', deputy_email)
        order by created_at), '[]')
      from client_deputies where senior_email = me),
    'proposals', (
      select coalesce(json_agg(p order by created_at desc, id desc), '[]')
      from (select id, deputy_email, client_email, kind, summary, created_at
            from pending_changes where senior_email = me and status = 'pending') p))
  from caller_email() me
$$;
grant execute on function own_team() to signed_in;

/* What a deputy who cannot work runs for himself: the first false row is the missing link. */
create or replace function deputy_selftest(p_client text)
returns table ("בדיקה" text, "תוצאה" boolean, "פרטים" text)
language sql stable security definer set search_path = public, pg_temp as $$
  select 'מחובר', caller_email() is not null, coalesce(caller_email(), '—')
  union all
  select 'קיים כמאמן', exists (select from coaches where email = caller_email()), 'נדרש כדי להיכנס לפאנל'
  union all
  select 'סגן פעיל', count(*) > 0, coalesce(string_agg(senior_email, ', ' order by senior_email), 'אין')
  from my_seniors() as senior_email
  union all
  select 'המתאמן הונגש', is_deputy_client(p_client), p_client
  union all
  select 'רואה את המתאמן', exists (
    select from clients
    where email = p_client and (
      caller_email() in (email, coach_email) or is_admin() or is_deputy_client(email))), 'דרך מדיניות הקריאה'
$$;
grant execute on function deputy_selftest(text) to signed_in;

/* A deputy needs a coach row to enter the panel, which no senior may write. */
create or replace function activate_deputy_coach(p_email text) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if caller_email() is null then
    return 'forbidden';
  end if;
  p_email := private.plain_address(p_email);
  if coalesce(p_email, '') = '' then
    return 'bad-input';
  end if;
  if not is_admin() and not (is_senior() and exists (
    select from coach_deputies where senior_email = caller_email() and deputy_email = p_email)) then
    return 'forbidden';
  end if;
  if exists (select from coach_deputies
             where senior_email = caller_email() and deputy_email = p_email and agreed_at is null)
     and not exists (select from coaches where email = p_email) then
    return 'waiting'; -- he gets his row when he agrees
  end if;
  -- A deputy may be a senior himself: his row stays as it is.
  insert into coaches (email, name, role) values (p_email, split_part(p_email, '@', 1), 'regular')
  on conflict (email) do nothing;
  return case when found then 'created' else 'exists' end;
end $$;
grant execute on function activate_deputy_coach(text) to signed_in;

/*
 * The caller agrees to be a deputy: of everybody who asked him, by entering the coach panel for the first time; of
 * `p_senior`, when he has a panel of his own. Answers
 *   none      nobody had asked
 *   asked     he has a panel, and nothing changes until he names a senior
 *   unproved  somebody else may know the password of his account, and a deputy reaches other people's trainees: he comes
 *             in by a mailed link first
 *   agreed
 */
drop function if exists agree_as_deputy();
create or replace function agree_as_deputy(p_senior text default null) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me        constant text := private.must_be_signed_in();
  has_panel constant boolean := exists (select from coaches where email = me);
begin
  if not exists (select from seniors_who_ask() where p_senior is null or email = p_senior) then return 'none'; end if;
  if has_panel and p_senior is null then return 'asked'; end if;
  if not identity.is_caller_proved() then return 'unproved'; end if;
  if has_panel then
    perform identity.end_keys(me);
  else
    insert into coaches (email, name, role)
    values (me, coalesce((select nullif(name, '') from clients where email = me), split_part(me, '@', 1)), 'regular');
  end if;
  update coach_deputies set agreed_at = now()
  where deputy_email = me and active and agreed_at is null and (p_senior is null or senior_email = p_senior);
  return 'agreed';
end $$;

/* The caller won't be this senior's deputy. The senior finds him switched off. */
create or replace function decline_as_deputy(p_senior text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  update coach_deputies set active = false where (senior_email, deputy_email) = (p_senior, me) and active and agreed_at is null;
  return found;
end $$;
grant execute on function agree_as_deputy(text), decline_as_deputy(text) to signed_in;
