-- Signing in: who is signed in where, links that sign in once, and what slows down guessing. Of every secret
-- only a hash is kept, so that a copy of the database opens no account.
--
-- An address belongs to whoever reads its mail. But an account may exist before its owner comes: a coach sets a password
-- for his trainee, somebody moves to an address that was free. So each key, a password or a signed-in device, says whether
-- it is proved: it came by a link that was mailed to the address, or was set by somebody who had come so. What others give
-- to an address opens only to proved keys. When that happens is told in arrivals.sql; there the other keys end.

create schema if not exists identity;

-- An account is an address that can sign in. Rows elsewhere name people by address, never by account.
create table if not exists identity.accounts (
  id              uuid primary key default gen_random_uuid(),
  email           text not null unique check (email = lower(email)),
  password_hash   text,
  created_at      timestamptz not null default now(),
  last_sign_in_at timestamptz
);
-- The address whose mail proved the key. Null: somebody else has set it, such as the trainee's coach. Another address than
-- the account's: the account has moved since, with '' if no mail had proved the key before.
alter table identity.accounts add column if not exists proved_email text;
-- Until then a key opens the account that somebody else has moved: the mail of the old address may be another person's.
alter table identity.accounts add column if not exists ends_at timestamptz;

-- One row for each device. Its secret stays the same as long as the device is signed in: tabs that renew at the
-- same moment, or a phone that never got the answer, can then lock nobody out.
create table if not exists identity.sessions (
  secret_hash bytea primary key,
  account_id  uuid not null references identity.accounts on delete cascade,
  created_at  timestamptz not null default now(),
  renewed_at  timestamptz not null default now()
);
create index if not exists idx_sessions_account on identity.sessions (account_id);
alter table identity.sessions add column if not exists proved_email text;
alter table identity.sessions add column if not exists ends_at timestamptz;
-- What tokens call it by. They are good as long as the device is signed in under the address that they name.
alter table identity.sessions add column if not exists id uuid not null unique default gen_random_uuid();

drop function if exists identity.has_proved_key(text);

/* Has the caller come in by his address's mail, on the device that he asks from? */
create or replace function identity.is_caller_proved() returns boolean
language sql stable as $$
  select exists (select from identity.sessions
                 where id = nullif(current_setting('request.session', true), '')::uuid and proved_email = caller_email())
$$;

/* Does the account still open to keys that came along from another address? Nobody has read the new one's mail since. */
create or replace function identity.has_moved_keys(p_email text) returns boolean
language sql stable as $$
  select exists (
    select from identity.accounts a
    where email = p_email and (
      password_hash is not null and proved_email <> email and coalesce(ends_at > now(), true)
      or exists (select from identity.sessions s
                 where account_id = a.id and s.proved_email <> a.email and coalesce(s.ends_at > now(), true))))
$$;

/*
 * Takes an account's keys out of other people's hands; its owner gets in by a mailed link. `p_which`:
 *   unproved  all that his mail has not proved
 *   moved     of these, the ones that came along from another address: a password that somebody has set for him stays
 *   all
 */
drop function if exists identity.end_keys(text, boolean);
create or replace function identity.end_keys(p_email text, p_which text default 'unproved') returns void
language plpgsql as $$
begin
  with devices as (
    delete from identity.sessions s using identity.accounts a
    where a.id = s.account_id and a.email = p_email and case p_which
      when 'all' then true when 'moved' then s.proved_email <> p_email else s.proved_email is distinct from p_email end
    returning 1
  ), passwords as (
    update identity.accounts set password_hash = null, proved_email = null, ends_at = null
    where email = p_email and password_hash is not null and case p_which
      when 'all' then true when 'moved' then proved_email <> p_email else proved_email is distinct from p_email end
    returning 1
  )
  -- His own phone registers again when he opens the app next.
  delete from public.push_tokens where user_email = p_email and exists (select from devices union all select from passwords);
end $$;

/* Ends a request whose token is no longer good. The server knows it by its code. */
create or replace function identity.refuse_token() returns text
language plpgsql as $$
begin raise exception using errcode = 'TOKEN', message = 'The sign-in token is no longer good'; end $$;

-- A link names an address, not an account: the account is made when the link is used.
create table if not exists identity.links (
  secret_hash bytea primary key,
  email       text not null,
  created_at  timestamptz not null default now()
);
create index if not exists idx_links_email on identity.links (email, created_at);

-- Sign-ins tried since the last one that worked, for every address that somebody tries.
create table if not exists identity.tries (
  email text primary key,
  count int not null default 1,
  since timestamptz not null default now()
);
