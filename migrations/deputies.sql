-- Deputies: a senior coach lets another coach read some trainees and propose changes to their plans. Deputies can't
-- write anything that belongs to the senior coach or to the trainee.

create table if not exists coach_deputies (
  id           bigint generated always as identity primary key,
  senior_email text not null,
  deputy_email text not null check (deputy_email <> senior_email),
  active       boolean not null default true,   -- false: the deputy sees nobody, but the trainees stay listed
  note         text,
  created_at   timestamptz not null default now(),
  -- Null: the deputy was asked and hasn't agreed yet. Until then the row gives them nothing, takes nothing from them,
  -- and is hidden from them.
  agreed_at    timestamptz default now(),
  unique (senior_email, deputy_email)
);
create index if not exists idx_deputies_deputy on coach_deputies (deputy_email, active);
call private.people_write('coach_deputies', a_day => 100);

create table if not exists client_deputies (
  id           bigint generated always as identity primary key,
  client_email text not null,
  deputy_email text not null,
  senior_email text not null,                   -- the trainee's coach, who shows the trainee to the deputy
  created_at   timestamptz not null default now(),
  unique (client_email, deputy_email)
);
create index if not exists idx_cldep_deputy on client_deputies (deputy_email);
create index if not exists idx_cldep_senior on client_deputies (senior_email);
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
  decided_at   timestamptz,
  charges      bigint[],                        -- as in training_plans
  -- The deputy has replaced the whole menu, so the old one's targets don't apply.
  is_new       boolean not null default false,
  plan_seen    timestamptz,                     -- `updated_at` of the plan that the deputy changed. Null: there was none
  avoid        text[]                           -- as in nutrition_plans. Null: the proposal doesn't change it
);
create index if not exists idx_pending_senior on pending_changes (senior_email, status, created_at desc);
create index if not exists idx_pending_deputy on pending_changes (deputy_email, created_at desc);
call private.people_write('pending_changes', a_day => 500, changes => 'status, note, decided_at');

/* Lets a deputy start at once if the senior coach brings them into the system. People who already have a coach, a panel
   or an account, or work for somebody else, are asked first. */
create or replace function private.ask_deputy() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.deputy_email := private.plain_address(new.deputy_email);
  perform private.must_be_free(new.deputy_email);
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

create or replace trigger trg_ask_deputy before insert on coach_deputies
  for each row execute function private.ask_deputy();

/* Returns whether somebody has a share in a trainee's payment, so a senior coach and they may owe each other money. */
create or replace function private.has_share(p_email text) returns boolean
language plpgsql stable as $$
begin
  return exists (select from receipts where split_deputy_email = p_email)
    or exists (select from private.deleted_receipts where deputy_email = p_email);
end $$;

/* Deletes the coach row and the account of somebody who never signed in, has no share in a payment, and works for nobody any
   more. A senior coach or a studio may have typed the wrong address, and these rows would keep its owner out. */
create or replace function private.forget_unused_coach(p_email text) returns void
language plpgsql as $$
begin
  if exists (select from identity.accounts where email = p_email and last_sign_in_at is not null)
     or private.has_share(p_email)
     or exists (select from studio_coaches where coach_email = p_email)
     or exists (select from coach_deputies where deputy_email = p_email and agreed_at is not null) then
    return;
  end if;
  delete from coaches where email = p_email and role = 'regular';
  delete from identity.accounts where email = p_email
    and not exists (select from coaches where email = p_email) and not exists (select from clients where email = p_email);
end $$;

-- The senior coaches for whom removed deputies worked. A deputy keeps what they wrote there, such as notes about trainees.
create table if not exists private.former_seniors (
  deputy_email text not null,
  senior_email text not null,
  primary key (deputy_email, senior_email)
);

/* Ends what a removed deputy was shown, their shares, and their coming meetings with the senior coach's trainees, who are
   told in the chat. If the senior coach asks them again, they start without trainees. */
create or replace function private.forget_deputy() returns trigger
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
begin
  delete from client_deputies where (senior_email, deputy_email) = (old.senior_email, old.deputy_email);
  update coaching_splits set active = false, deputy_pct = 0
  where (senior_email, deputy_email) = (old.senior_email, old.deputy_email) and active;
  with cancelled as (
    update coach_meetings set status = 'cancelled'
    where coach_email = old.deputy_email and status = 'scheduled' and starts_at > now()
      and client_email in (select email from clients where coach_email = old.senior_email and email <> old.deputy_email)
    returning client_email, starts_at
  )
  insert into messages (coach_email, client_email, sender_email, content, is_automatic)
  select old.senior_email, client_email, old.senior_email, format('❌ הפגישה עם %s ב-%s שעון ישראל בוטלה.',
    private.shown_name((select name from coaches where email = old.deputy_email), old.deputy_email),
    to_char(starts_at, 'DD.MM · HH24:MI')), true
  from cancelled order by starts_at;
  insert into private.former_seniors
  select old.deputy_email, old.senior_email
  where old.agreed_at is not null and (private.has_share(old.deputy_email)
    or exists (select from identity.accounts where email = old.deputy_email and last_sign_in_at is not null))
  on conflict do nothing;
  perform private.forget_unused_coach(old.deputy_email);
  return null;
end $$;

create or replace trigger trg_forget_deputy after delete on coach_deputies
  for each row execute function private.forget_deputy();

-- The same for the coaches whom a studio adds.
create or replace function private.forget_studio_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin perform private.forget_unused_coach(old.coach_email); return null; end $$;

create or replace trigger trg_forget_studio_coach after delete on studio_coaches
  for each row execute function private.forget_studio_coach();

/* Ends a removed coach's work as a deputy, and the work of their own deputies. */
create or replace procedure private.end_deputies(old coaches)
language sql security definer set search_path = public, pg_temp as $$
  update coach_deputies set active = false
  where old.email in (senior_email, deputy_email) and active and agreed_at is not null
$$;

/* Returns the senior coaches whose active deputy the caller is. */
create or replace function my_seniors() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 5 as $$
begin
  return query
    select senior_email from coach_deputies
    where deputy_email = caller_email() and active and agreed_at is not null;
end $$;

/* Returns the trainees whom a deputy can see, with their coaches. The coach must have shown them to the
   deputy, must still be their coach, and must not have switched the deputy off. What an earlier coach wrote
   about them stays hidden. */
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

/* Returns everybody with whom this coach works: their own trainees, and those whom senior coaches show them. */
create or replace function trainees_of(p_coach text) returns setof text
language sql stable security definer set search_path = public, pg_temp as $$
  select email from clients c where coach_email = p_coach and private.is_coach(p_coach) and not c.is_asked
  union select client_email from threads_of_deputy(p_coach)
$$;
grant execute on function trainees_of(text) to server;

/* Returns the same as threads_of_deputy, for the caller. */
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

/* A new deputy starts with what has been read in the chat until now, so that old messages don't count as unread. */
create or replace function private.start_chat() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into seen_chats as known (reader_email, client_email, seen_at)
  select new.deputy_email, new.client_email, max(seen_at) from seen_chats where client_email = new.client_email
  having max(seen_at) is not null
  on conflict (client_email, reader_email) do update set seen_at = excluded.seen_at;
  return null;
end $$;

create or replace trigger trg_start_chat after insert on client_deputies
  for each row execute function private.start_chat();

-- Deletes the former coach's row when the new coach adds the same deputy for a trainee. The new coach can't see that
-- row, and its unique key would keep them from showing the trainee to the deputy.
create or replace function private.drop_former_seniors_row() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  execute format(
    'delete from %I.%I where client_email = $1 and deputy_email = $2
       and senior_email is distinct from (select coach_email from clients where email = $1)',
    tg_table_schema, tg_table_name) using new.client_email, new.deputy_email;
  return new;
end $$;

create or replace trigger trg_drop_former_seniors_row before insert on client_deputies
  for each row execute function private.drop_former_seniors_row();

create policy dep_senior_all on coach_deputies for all to signed_in
  using (senior_email = (select as_coach()) or (select is_admin()))
  with check (senior_email = (select caller_email()) and (select is_senior()) or (select is_admin()));

create policy dep_deputy_sel on coach_deputies for select to signed_in using (
  deputy_email = (select caller_email()) and agreed_at is not null);

create policy cldep_senior_all on client_deputies for all to signed_in
  using (senior_email = (select as_coach()) or (select is_admin()))
  with check (
    senior_email = (select caller_email()) and client_email in (select my_trainees()) or (select is_admin()));

create policy cldep_deputy_sel on client_deputies for select to signed_in using (
  deputy_email = (select caller_email()) and senior_email in (select my_seniors()));

-- Deputies can propose changes only for trainees whom they see, and only to the trainee's coach.
create policy pc_deputy_ins on pending_changes for insert to signed_in with check (
  deputy_email = (select caller_email()) and status = 'pending'
  and client_email in (select deputy_trainees())
  and senior_email = (select coach_email from clients where email = client_email));

create policy pc_deputy_sel on pending_changes for select to signed_in using (
  deputy_email = (select caller_email()) or senior_email = (select as_coach()) or (select is_admin()));

create policy cl_deputy_sel on clients for select to signed_in using (
  email in (select deputy_trainees()));

/* Returns the senior coaches who asked the caller to be their deputy. */
create or replace function seniors_who_ask() returns table (email text, name text)
language sql stable security definer set search_path = public, pg_temp as $$
  select senior_email, coalesce(nullif(c.name, ''), senior_email)
  from coach_deputies left join coaches c on c.email = senior_email
  where deputy_email = caller_email() and active and agreed_at is null
  order by coach_deputies.id
$$;
grant execute on function seniors_who_ask() to signed_in;

/* Returns everything that the coach panel needs to know about deputies when it opens: the caller's senior coaches, those
   who ask the caller to be their deputy, and the trainees whom they show; the caller's own deputies, the trainees shown
   to them, and what they propose. `unsettled` has the deputy of each pair that still owes each other money: the caller,
   or a deputy of theirs, who may have been removed since. */
create or replace function own_team() returns json
language plpgsql stable set search_path = public, pg_temp as $$
declare
  me constant text := caller_email();
begin
  return json_build_object(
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
      from client_deputies where senior_email = me and client_email in (select email from clients where coach_email = me)),
    'proposals', (
      select coalesce(json_agg(p order by created_at desc, id desc), '[]')
      from (select id, deputy_email, client_email, kind, summary, created_at, plan_seen
            from pending_changes where senior_email = me and status = 'pending') p),
    'unsettled', (
      select coalesce(json_agg(deputy_email), '[]')
      from (select * from v_split_balance where senior_email = me -- two queries, because each can use an index
            union all select * from v_split_balance where deputy_email = me) pair
      where abs(net) >= 0.5 or unconfirmed_debt >= 0.5)); -- less counts as settled
end $$;
grant execute on function own_team() to signed_in;

/* Lists what a deputy needs to see a trainee, for a deputy who can't. The first row that is false is what is missing. */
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

/* Creates the coach row that a deputy needs to enter the panel. Senior coaches can't write it themselves. */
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
    return 'waiting'; -- they get their row when they agree
  end if;
  -- A deputy may also be a senior coach: then their row stays as it is.
  insert into coaches (email, name, role) values (p_email, split_part(p_email, '@', 1), 'regular')
  on conflict (email) do nothing;
  return case when found then 'created' else 'exists' end;
end $$;
grant execute on function activate_deputy_coach(text) to signed_in;

/*
 * Records that the caller agrees to be a deputy. People without a coach panel agree to everybody who asked them, by
 * entering the panel for the first time. People with a panel name the senior coach (`p_senior`). Returns
 *   none      nobody had asked
 *   asked     the caller has a panel, so nothing changes until they name a senior coach
 *   unproved  somebody else may know the caller's password, and a deputy reaches other people's trainees. So the caller
 *             has to sign in by a mailed link first
 *   agreed
 */
create or replace function agree_as_deputy(p_senior text default null) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me        constant text := private.must_be_signed_in();
  has_panel constant boolean := exists (select from coaches where email = me);
begin
  if not exists (select from seniors_who_ask() where p_senior is null or email = p_senior) then return 'none'; end if;
  if has_panel and p_senior is null then return 'asked'; end if;
  if not identity.has_own_key() then return 'unproved'; end if;
  if not has_panel then
    insert into coaches (email, name, role)
    values (me, private.shown_name((select name from clients where email = me), me), 'regular');
  end if;
  update coach_deputies set agreed_at = now()
  where deputy_email = me and active and agreed_at is null and (p_senior is null or senior_email = p_senior);
  return 'agreed';
end $$;

/* Declines to be this senior coach's deputy. The senior coach then finds the deputy switched off. */
create or replace function decline_as_deputy(p_senior text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  update coach_deputies set active = false
  where (senior_email, deputy_email) = (p_senior, me) and active and agreed_at is null;
  return found;
end $$;
grant execute on function agree_as_deputy(text), decline_as_deputy(text) to signed_in;
