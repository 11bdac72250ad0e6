-- Signing in: who is signed in on which device, links that sign in once, and limits against guessing. Secrets are stored
-- only as hashes, so that a copy of the database opens no account.
--
-- An address belongs to whoever reads its mail. But an account can exist before its owner comes: a coach sets a password
-- for a trainee, or somebody moves to an address that was free. So every key (a password or a signed-in device) stores
-- whether it is proved. It is if it came from a link mailed to the address, or was set by somebody who had signed in that
-- way. What others give to an address opens only to proved keys. When that happens, the other keys end: see arrivals.sql.

create schema if not exists identity;

-- An account is an address that can sign in. Rows elsewhere refer to people by address, never by account.
create table if not exists identity.accounts (
  id              uuid primary key default gen_random_uuid(),
  email           text not null unique check (email = lower(email)),
  password_hash   text,
  created_at      timestamptz not null default now(),
  last_sign_in_at timestamptz,
  -- The address whose mail proved the password. Null: somebody else set it, such as the trainee's coach. If it isn't the
  -- account's address, the account has moved since; '' then means that no mail had proved the password before. A coach's
  -- account keeps this mark without a password too, until its owner signs in by a mailed link.
  proved_email    text,
  -- When the password stops working. Set if somebody else moved the account to its address, because the mail of the old
  -- one may be another person's.
  ends_at         timestamptz,
  ai_day          date,
  ai_requests     int not null default 0 -- on ai_day
);

-- One row per signed-in device. Its secret doesn't change while the device is signed in. So tabs that renew at the same
-- moment, or a phone that never got the answer, can't lock anybody out.
create table if not exists identity.sessions (
  secret_hash  bytea primary key,
  account_id   uuid not null references identity.accounts on delete cascade,
  created_at   timestamptz not null default now(),
  renewed_at   timestamptz not null default now(),
  proved_email text,
  ends_at      timestamptz,
  -- The name of the session in tokens. A token is valid while its device is signed in under the address in the token.
  id           uuid not null unique default gen_random_uuid()
);
create index if not exists idx_sessions_account on identity.sessions (account_id);

/* Returns whether the caller signed in on this device through the mail of their address. */
create or replace function identity.is_caller_proved() returns boolean
language sql stable as $$
  select exists (select from identity.sessions
                 where id = nullif(current_setting('request.session', true), '')::uuid and proved_email = caller_email())
$$;

/* Returns whether the account still opens to keys from an earlier address. If so, nobody has signed in through the new
   address's mail. */
create or replace function identity.has_moved_keys(p_email text) returns boolean
language sql stable as $$
  select exists (
    select from identity.accounts a
    where email = p_email and (
      password_hash is not null and proved_email <> email and coalesce(ends_at > now(), true)
      or exists (select from identity.sessions s
                 where account_id = a.id and s.proved_email <> a.email and coalesce(s.ends_at > now(), true))))
$$;

/* Returns whether the account opens to keys that the address's mail hasn't proved. */
create or replace function identity.has_unproved_keys(p_email text) returns boolean
language sql stable as $$
  select exists (
    select from identity.accounts a
    where email = p_email and (
      password_hash is not null and proved_email is distinct from email
      or exists (select from identity.sessions s where account_id = a.id and s.proved_email is distinct from a.email)))
$$;

/*
 * Ends an account's keys that other people may hold. Its owner can sign in by a mailed link. `p_which`:
 *   unproved  all keys that the address's mail hasn't proved
 *   moved     only those from an earlier address. A password that somebody set for the owner stays
 *   all       every key
 */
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
    where email = p_email and coalesce(password_hash, proved_email) is not null and case p_which
      when 'all' then true when 'moved' then proved_email <> p_email else proved_email is distinct from p_email end
    returning 1
  )
  -- The owner's own phone registers again when they next open the app.
  delete from public.push_tokens where user_email = p_email and exists (select from devices union all select from passwords);
end $$;

/* Ends a request whose token is no longer valid. The server recognizes the error by its code. */
create or replace function identity.refuse_token() returns text
language plpgsql as $$
begin raise exception using errcode = 'TOKEN', message = 'The sign-in token is no longer valid'; end $$;

-- Links that sign in. A link names an address, not an account: the account is created when the link is used.
create table if not exists identity.links (
  secret_hash bytea primary key,
  email       text not null,
  created_at  timestamptz not null default now()
);
create index if not exists idx_links_email on identity.links (email, created_at);

-- Failed sign-ins since the last successful one, for every address that somebody tries.
create table if not exists identity.tries (
  email text primary key,
  count int not null default 1,
  since timestamptz not null default now()
);
