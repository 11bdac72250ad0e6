-- Signing in: who is signed in where, links that sign in once, and what slows down guessing. Of every secret
-- only a hash is kept, so that a copy of the database opens no account.

create schema if not exists identity;

-- An account is an address that can sign in. Rows elsewhere name people by address, never by account.
create table if not exists identity.accounts (
  id              uuid primary key default gen_random_uuid(),
  email           text not null unique check (email = lower(email)),
  password_hash   text,
  created_at      timestamptz not null default now(),
  last_sign_in_at timestamptz
);
-- Who reads an address's mail proves by a mailed link that it is his. A key (a password, a signed-in device) that
-- came by such a link, or by a key that did, bears the address here. The others may be in somebody else's hands: a
-- trainee's coach knows his password.
alter table identity.accounts add column if not exists proved_email text;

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
-- What tokens call it by. They are good as long as the device is signed in under the address that they name.
alter table identity.sessions add column if not exists id uuid not null unique default gen_random_uuid();

/* Has anybody come in by this address's mail, and still can? */
create or replace function identity.has_proved_key(p_email text) returns boolean
language sql stable as $$
  select exists (
    select from identity.accounts a left join identity.sessions s on s.account_id = a.id
    where a.email = p_email and p_email in (a.proved_email, s.proved_email))
$$;

/* Takes an account's keys out of other people's hands: the unproved ones, or all. He gets in by a mailed link. */
create or replace function identity.end_keys(p_email text, p_all boolean default false) returns void
language sql as $$
  delete from identity.sessions s using identity.accounts a
  where a.id = s.account_id and a.email = p_email and (p_all or s.proved_email is distinct from p_email);
  update identity.accounts set password_hash = null, proved_email = null
  where email = p_email and (p_all or proved_email is distinct from p_email);
$$;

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
