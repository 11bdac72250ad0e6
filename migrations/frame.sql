-- The base of the database: roles, settings, who is calling, who owns the platform, and what file storage, the scheduler
-- and live updates need.
--
-- A request never runs as the tables' owner. It takes on one of three roles, and stores the e-mail address of its
-- verified token in the setting `request.email`:
--   guest      no token
--   signed_in  a verified token
--   server     the server key: bypasses all row rules

-- `role current_user` lets the creator take on the new roles, so the server's database user needn't be a superuser.
do $$
begin
  if not exists (select from pg_roles where rolname = 'guest') then create role guest nologin role current_user; end if;
  if not exists (select from pg_roles where rolname = 'signed_in') then
    create role signed_in nologin role current_user;
  end if;
  if not exists (select from pg_roles where rolname = 'server') then
    create role server nologin bypassrls role current_user;
  end if;
exception when duplicate_object or unique_violation then null; -- another database of this cluster created them just now
end $$;

create extension if not exists pg_trgm;

-- Each procedure must state who may call it. By default nobody may, not even the server.
alter default privileges revoke execute on functions from public;
alter default privileges in schema public grant select, insert, update, delete on tables to server;
alter default privileges in schema public grant select, delete on tables to signed_in;
alter default privileges in schema public grant usage, select on sequences to signed_in, server;
revoke create on schema public from public;
-- The same for existing tables: a database that was restored before the roles existed has lost these rights.
grant select, insert, update, delete on all tables in schema public to server;
grant select, delete on all tables in schema public to signed_in;
grant usage, select on all sequences in schema public to signed_in, server;
grant usage on schema public to guest, signed_in, server;

-- Revokes the right to call our procedures; the files below grant it again. PostgreSQL's default is that everybody may
-- call every procedure, so a database that was restored without privileges would be open.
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

-- Settings that row rules need, in a single row. The server writes it at startup.
create schema if not exists private;
grant usage on schema private to signed_in, server; -- for the steps in changes.sql
create table if not exists private.settings (
  only_row     boolean primary key default true check (only_row),
  admin_email  text not null default '',
  brand_coach  text not null default '',               -- the coach who gets the public site's leads
  -- Who holds the self-serve track. Stays when the server runs without an owner, so that the next one gets the track.
  track_holder text not null default ''
);
insert into private.settings default values on conflict do nothing;

-- Migration files are applied repeatedly. What may happen only once, such as filling a table or moving rows, checks for
-- its mark first:
--   do $$ begin
--     if private.first_time('the shop has its first products') then insert into …; end if;
--   end $$;
create table if not exists private.happened (
  what text primary key,
  at   timestamptz not null default now()
);

/* Sets the mark. Returns false if it was already set. */
create or replace function private.first_time(p_what text) returns boolean
language plpgsql as $$
begin
  insert into private.happened (what) values (p_what) on conflict do nothing;
  return found;
end $$;

-- Filling a new table or column from many rows would block everybody during the migration. `fill_later` records such
-- work, and the server does it after the migration, in batches, while people use the system:
--   call private.fill_later('what happens', each => 'clients', portion => 'insert into … where email = any ($1)');
-- `portion` gets the primary keys of some rows of `each`, as texts. It may get the same rows twice. Rows written in the
-- meantime need a trigger that does the same. Readers check private.is_filled first, and do without the data until then.
create table if not exists private.fillings (
  what    text primary key,
  each    text not null,
  portion text not null,
  reached text                                         -- the last key that was processed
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

/* Runs the next batch of the recorded work. Returns the name of that work, or null if none is left. If several servers
   call this at once, one works and the others wait. */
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

-- People can write only the columns that a table opens with private.people_write. By default there are none.
alter default privileges in schema public revoke insert, update on tables from signed_in;
revoke insert, update on all tables in schema public from signed_in;

/* Makes all tables obey their row rules: without one, people can't read a row. The server calls this after the last file. */
create or replace procedure private.enable_rules()
language plpgsql as $$
declare
  t regclass;
begin
  for t in select oid from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r' and not relrowsecurity loop
    execute format('alter table %s enable row level security', t);
  end loop;
end $$;

/* Returns whether the caller is a coach or a trainee here, or was a trainee. Others who sign in can write only what they
   need to join. */
create or replace function belongs_here() returns boolean
language plpgsql stable parallel safe security definer set search_path = public, pg_temp as $$
begin
  return is_member(caller_email()) or exists (select from private.former_coaches where client_email = caller_email());
end $$;
grant execute on function belongs_here() to signed_in;

/* Raises an error, unless `reason` is null. Must not be immutable: PostgreSQL would then call it before it checks the
   condition in front of it. */
create or replace function private.refuse(reason text, code text default 'P0001') returns boolean
language plpgsql as $$
begin
  if reason is not null then raise exception using errcode = code, message = reason; end if;
  return true;
end $$;

/* Refuses a change of this column, if there is one. */
create or replace function private.refuse_field(field text) returns boolean
language sql as $$ select private.refuse('אין הרשאה לשנות את השדה ' || field, '42501') $$;

/* Refuses a row. The trigger names the reason, and the code if it isn't the usual one. */
create or replace function private.refuse_row() returns trigger
language plpgsql as $$ begin perform private.refuse(tg_argv[0], coalesce(tg_argv[1], 'P0001')); return null; end $$;

-- They run as whoever writes the row.
grant execute on function private.refuse, private.refuse_field to guest, signed_in, server;

-- How many rows each person may add to a table in one day. limits.sql counts them.
create table if not exists private.rows_a_day (
  place  text primary key,
  number int not null
);

/* Opens a table's columns to people's inserts and updates. Call it below the table and its later columns.
     but      columns that only the server writes
     changes  the columns that can be updated, if fewer than can be inserted
     names    address columns that may be changed to another person's address (see private.keep_people)
     a_day    how many rows one person may add in a day: fewer where others load the whole list. At least three times as
              many as an honest person's busiest day needs
   Ids and the time when a row was written (`default now()`) always come from the database. An `updated_at` may be sent,
   but is replaced. */
create or replace procedure private.people_write(
  p_table regclass, but text default null, changes text default null, names text default null, a_day int default 10000
)
language plpgsql as $$
declare
  columns   text;
  has_touch boolean;
  people    text;
begin
  select string_agg(quote_ident(attname), ', ') filter (
           where attidentity = '' and attgenerated = '' and (attname = 'updated_at'
             or coalesce(pg_get_expr(adbin, adrelid) not in ('now()', 'gen_random_uuid()'), true))),
         bool_or(attname = 'updated_at')
  into columns, has_touch
  from pg_attribute left join pg_attrdef on adrelid = attrelid and adnum = attnum
  where attrelid = p_table and attnum > 0 and not attisdropped;

  insert into private.rows_a_day values (p_table::text, a_day) on conflict (place) do update set number = excluded.number;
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

/* Refuses to change an address in a stored row to somebody else's, because the row would then appear in that person's
   account. Writers may only enter their own address, as a trainee's next coach does. */
create or replace function private.keep_people() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  before constant jsonb := to_jsonb(old);
  field  text;
begin
  select key into field from jsonb_each_text(to_jsonb(new))
  where key = any (string_to_array(tg_argv[0], ', ')) and value <> caller_email() and value is distinct from before ->> key;
  if found and not is_admin() then perform private.refuse_field(field); end if;
  return new;
end $$;

create or replace function private.written_now() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

-- Returns the e-mail address from the caller's token, or null for a guest.
create or replace function caller_email() returns text
language sql stable parallel safe as
$$ select nullif(current_setting('request.email', true), '') $$;
grant execute on function caller_email() to guest, signed_in, server;

-- Returns whether the caller is the platform's owner. False for guests, and while no owner is set.
create or replace function is_admin() returns boolean
language sql stable parallel safe security definer set search_path = public, pg_temp as
$$
  select coalesce(
    (select admin_email <> '' and lower(admin_email) = lower(caller_email()) from private.settings), false)
$$;
grant execute on function is_admin() to signed_in, server;

/* Returns whether an address (in lower case) is the platform owner's. */
create or replace function private.is_owner(p_email text) returns boolean
language sql stable as
$$ select exists (select from private.settings where admin_email <> '' and lower(admin_email) = p_email) $$;

-- File storage. A file is stored on disk under its id, and its path is only a column. So when an address changes, rows
-- change but no files move.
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

-- The scheduler. Servers share one timetable: the server that inserts a job's row runs the job.
create schema if not exists scheduler;
create table if not exists scheduler.runs (
  job        text not null,
  due_at     timestamptz not null,
  -- Renewed every minute while a daily job runs. After an hour without that, the job counts as cut off.
  started_at timestamptz not null default now(),
  is_done    boolean not null default false, -- false while a job runs, and after it failed or was cut off
  primary key (job, due_at)
);

-- Announces a table's new rows to open pages. A notification holds less than 8,000 bytes, so it carries only the row's
-- id, and the server then reads the row with each listener's rights.
create or replace function private.announce_insert() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform pg_notify('inserted_rows', json_build_object('table', tg_table_name, 'id', new.id)::text);
  return null;
end $$;
