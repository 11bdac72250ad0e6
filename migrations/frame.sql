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
alter default privileges in schema public grant select, insert, update, delete on tables to signed_in, server;
alter default privileges in schema public grant usage, select on sequences to signed_in, server;
revoke create on schema public from public;
grant usage on schema public to guest, signed_in, server;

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
