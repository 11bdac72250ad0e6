-- The frame that everything else stands on: who may connect, who is calling, who owns the platform, and what
-- storage, the scheduler and open pages need of the database.
--
-- A request never works as the tables' owner. It takes on one of three roles, and tells the database
-- the e-mail address of a verified token in the setting `request.email`:
--   guest      no token
--   signed_in  a verified token
--   server     the server key: past all row rules

-- Whoever makes them may take them on: the server's own user need not be a superuser.
do $$
begin
  if not exists (select from pg_roles where rolname = 'guest') then create role guest nologin role current_user; end if;
  if not exists (select from pg_roles where rolname = 'signed_in') then create role signed_in nologin role current_user; end if;
  if not exists (select from pg_roles where rolname = 'server') then create role server nologin bypassrls role current_user; end if;
exception when duplicate_object or unique_violation then null; -- another database of this cluster was quicker
end $$;

create extension if not exists pg_trgm;

-- Procedures say themselves who may call them; nobody may by default, not even the server.
alter default privileges revoke execute on functions from public;
alter default privileges in schema public grant select, insert, update, delete on tables to server;
alter default privileges in schema public grant select, delete on tables to signed_in;
alter default privileges in schema public grant usage, select on sequences to signed_in, server;
revoke create on schema public from public;
-- For the tables that are there. A database that was restored where the roles were missing has lost these rights.
grant select, insert, update, delete on all tables in schema public to server;
grant select, delete on all tables in schema public to signed_in;
grant usage, select on all sequences in schema public to signed_in, server;
grant usage on schema public to guest, signed_in, server;

-- Whoever restores a database without its rights lets everybody call every procedure: that is PostgreSQL's default. So
-- nobody may call any, until the files below say who may.
do $$
declare
  ours text;
begin
  select string_agg(p.oid::regprocedure::text, ', ') into ours
  from pg_proc p
  where pronamespace::regnamespace::text in ('public', 'private', 'identity', 'storage', 'scheduler')
    and pg_has_role(proowner, 'usage') and not exists (select from pg_depend where objid = p.oid and deptype = 'e');
  if ours is not null then execute format('revoke all on routine %s from public, guest, signed_in, server', ours); end if;
end $$;

-- Settings that rules need. One row; the server writes it at start from its own settings.
create schema if not exists private;
create table if not exists private.settings (
  only_row    boolean primary key default true check (only_row),
  admin_email text not null default ''
);
insert into private.settings default values on conflict do nothing;

-- These files are applied again whenever one of them changes. What may happen only once, such as filling a
-- table or moving rows, asks for its mark first:
--   do $$ begin
--     if private.first_time('the shop has its first products') then insert into …; end if;
--   end $$;
create table if not exists private.happened (
  what text primary key,
  at   timestamptz not null default now()
);

/* Leaves the mark. False when it was there already. */
create or replace function private.first_time(p_what text) returns boolean
language plpgsql as $$
begin
  insert into private.happened (what) values (p_what) on conflict do nothing;
  return found;
end $$;

-- What goes through many rows, to fill a new table or a new column of an old one, would keep everybody waiting. It is
-- noted here, and the server does it afterwards, some rows at a time, while people read and write:
--   call private.fill_later('what happens', each => 'clients', portion => 'insert into … where email = any ($1)');
-- `portion` gets the primary keys of some rows of `each`, as texts. It may come to the same rows twice, and triggers keep
-- what is written meanwhile. Whoever reads what is not filled yet does without it: he asks private.is_filled first.
create table if not exists private.fillings (
  what    text primary key,
  each    text not null,
  portion text not null,
  reached text                                         -- the last key that is done
);

create or replace procedure private.fill_later(p_what text, each regclass, portion text)
language plpgsql as $$
declare
  is_empty boolean;
begin
  if private.is_filled(p_what) then return; end if;
  execute format('select not exists (select from %s)', each) into is_empty;
  if is_empty then
    perform private.first_time(p_what);
  else
    insert into private.fillings as f values (p_what, each, portion)
    on conflict (what) do update set portion = excluded.portion;
  end if;
end $$;

create or replace function private.is_filled(p_what text) returns boolean
language sql stable as
$$ select exists (select from private.happened where what = p_what) $$;

/* Does the next portion of what was noted. Tells what is at work; null when nothing is left. Of several servers, one
   works and the others wait for it. */
create or replace function private.fill_on(p_rows int) returns text
language plpgsql as $$
declare
  f    private.fillings;
  key  record;
  keys text[];
begin
  select * into f from private.fillings order by what limit 1 for update;
  if not found then return null; end if;
  select quote_ident(attname) as name, atttypid::regtype as type into key
  from pg_index join pg_attribute on attrelid = indrelid and attnum = indkey[0]
  where indrelid = f.each::regclass and indisprimary;
  execute format(
    'select array_agg(%1$s::text order by %1$s) from (
       select %1$s from %2$s where $1 is null or %1$s > $1::%3$s order by %1$s limit $2) next',
    key.name, f.each, key.type) into keys using f.reached, p_rows;
  if keys is null then
    delete from private.fillings where what = f.what;
    perform private.first_time(f.what);
  else
    execute f.portion using keys;
    update private.fillings set reached = keys[cardinality(keys)] where what = f.what;
  end if;
  return f.what;
end $$;

-- People write only the columns that are meant for them. A table that says nothing has none.
alter default privileges in schema public revoke insert, update on tables from signed_in;
revoke insert, update on all tables in schema public from signed_in;

/* Is the caller a coach or a trainee here, or was he one? Whoever has only signed in writes nothing but what joining needs. */
create or replace function belongs_here() returns boolean
language plpgsql stable parallel safe security definer set search_path = public, pg_temp as $$
begin
  return is_member(caller_email()) or exists (select from private.former_coaches where client_email = caller_email());
end $$;
grant execute on function belongs_here() to signed_in;

/* Below a table and its later columns: people write all of them, or these `columns`, `but` some that are kept for
   the server. `changes` are those that stay open in a stored row, when they are fewer. Ids and the time at which
   a row was written (what has `default now()`) are always the database's; an `updated_at` that comes along is
   replaced. Whom a stored row names stays (private.keep_people), but for the columns `names`. */
drop procedure if exists private.people_write(regclass, text, text, text);
create or replace procedure private.people_write(
  p_table regclass, columns text default null, but text default null, changes text default null, names text default null
)
language plpgsql as $$
declare
  has_touch boolean;
  people    text;
begin
  select coalesce(columns, string_agg(quote_ident(attname), ', ') filter (
           where attidentity = '' and attgenerated = '' and (attname = 'updated_at'
             or coalesce(pg_get_expr(adbin, adrelid) not in ('now()', 'gen_random_uuid()'), true)))),
         bool_or(attname = 'updated_at')
  into columns, has_touch
  from pg_attribute left join pg_attrdef on adrelid = attrelid and adnum = attnum
  where attrelid = p_table and attnum > 0 and not attisdropped;

  execute format('revoke insert, update on %s from signed_in', p_table);
  execute format('grant insert (%s), update (%s) on %s to signed_in', columns, coalesce(changes, columns), p_table);
  if but is not null then
    execute format('revoke insert (%1$s), update (%1$s) on %2$s from signed_in', but, p_table);
  end if;
  if has_touch then
    execute format('create or replace trigger trg_written_now before insert or update of updated_at on %s for each row
      when (current_user = ''signed_in'') execute function private.written_now()', p_table);
  end if;

  execute format('drop policy if exists belongs_here on %s', p_table);
  if p_table::text <> all ('{coaches,push_tokens}') then
    execute format('create policy belongs_here on %s as restrictive for insert to signed_in
      with check ((select belongs_here()))', p_table);
  end if;

  select string_agg(attname, ', ') into people
  from pg_attribute
  where attrelid = p_table and attname ~ '(^|_)email$' and not attisdropped
    and has_column_privilege('signed_in', p_table, attnum, 'update')
    and attname <> all (regexp_split_to_array(coalesce(names, ''), ', *'));
  execute format('drop trigger if exists trg_keep_people on %s', p_table);
  if people is not null then
    execute format('create trigger trg_keep_people before update of %s on %s for each row
      when (current_user = ''signed_in'') execute function private.keep_people(%L)', people, p_table, people);
  end if;
end $$;

/* Whoever may change a row could name somebody else in it, and it would appear at a stranger's. A writer may only put
   himself there, as a trainee's next coach does. */
create or replace function private.keep_people() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  before constant jsonb := to_jsonb(old);
  field  text;
begin
  select key into field from jsonb_each_text(to_jsonb(new))
  where key = any (string_to_array(tg_argv[0], ', ')) and value <> caller_email() and value is distinct from before ->> key;
  if found and not is_admin() then
    raise exception using errcode = '42501', message = 'אין הרשאה לשנות את השדה ' || field;
  end if;
  return new;
end $$;

/* What an `updated_at` is compared with: the clocks of people's phones lie hours apart. */
create or replace function time_now() returns timestamptz language sql stable as $$ select now() $$;
grant execute on function time_now to signed_in;

create or replace function private.written_now() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

-- In older databases a writer could choose the id, and with it the one that somebody else would get next.
do $$
declare
  id record;
begin
  for id in
    select attrelid::regclass as place, attname as name from pg_attribute
    join pg_class on pg_class.oid = attrelid and relnamespace = 'public'::regnamespace and relkind = 'r'
    where attidentity = 'd'
  loop
    execute format('alter table %s alter %I set generated always', id.place, id.name);
  end loop;
end $$;

-- The caller: the address in his token, or null for a guest.
create or replace function caller_email() returns text
language sql stable parallel safe as
$$ select nullif(current_setting('request.email', true), '') $$;
grant execute on function caller_email() to guest, signed_in, server;

-- Is the caller the platform's owner? False without a caller and while no owner is set.
create or replace function is_admin() returns boolean
language sql stable parallel safe security definer set search_path = public, pg_temp as
$$ select coalesce((select admin_email <> '' and lower(admin_email) = lower(caller_email()) from private.settings), false) $$;
grant execute on function is_admin() to signed_in, server;

/* Is this the platform's owner? */
create or replace function private.is_owner(p_email text) returns boolean
language sql stable as
$$ select exists (select from private.settings where admin_email <> '' and lower(admin_email) = p_email) $$;

-- Storage: the file lies on disk under its id; its path is only a column, so that a changed address moves rows, not files.
create schema if not exists storage;
create table if not exists storage.files (
  id           uuid primary key default gen_random_uuid(),
  bucket       text not null,
  path         text not null,
  content_type text not null default 'application/octet-stream',
  size         bigint not null,
  owner_email  text,
  created_at   timestamptz not null default now(),
  updated_at   timestamptz not null default now(),
  unique (bucket, path)
);
create index if not exists idx_files_path on storage.files (path text_pattern_ops);
create index if not exists idx_files_owner on storage.files (owner_email);
alter table storage.files enable row level security;
grant usage on schema storage to signed_in, server;
grant select, insert, update, delete on storage.files to signed_in, server;

-- Scheduler: several server processes share one timetable; who inserts the row runs the job.
create schema if not exists scheduler;
create table if not exists scheduler.runs (
  job    text not null,
  due_at timestamptz not null,
  primary key (job, due_at)
);

-- It is the only one. An extension that had some of its jobs gives them back, and goes unless others use it.
do $$
declare
  jobs constant text[] := '{auto-renewals,weekly-weigh-ins}';
begin
  if not exists (select from pg_extension join pg_namespace on nspname = 'cron'
                 where extname = 'pg_cron' and has_schema_privilege(pg_namespace.oid, 'usage')) then
    return;
  end if;
  if exists (select from cron.job where (jobname = any (jobs)) is not true) then
    raise insufficient_privilege;
  end if;
  drop extension pg_cron;
exception when insufficient_privilege then
  perform cron.unschedule(jobid) from cron.job where jobname = any (jobs);
end $$;

-- New rows of a table that pages listen to. A notification holds under 8,000 bytes, so it carries only
-- the row's id; the server reads the row again with the listener's own rights.
create or replace function private.announce_insert() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform pg_notify('inserted_rows', json_build_object('table', tg_table_name, 'id', new.id)::text);
  return null;
end $$;
