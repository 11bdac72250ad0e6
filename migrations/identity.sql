-- Signing in: who is signed in on which device, links that sign in once, and limits against guessing. Secrets are stored
-- only as hashes, so that a copy of the database opens no account.
--
-- An address belongs to whoever reads its mail. But others may open its account first: a coach sets a password for a
-- trainee, or somebody moves to an address that was free. So every key (a password or a signed-in device) stores who lent
-- it, and identity.opens decides at each use whether it still opens the account.

create schema if not exists identity;

-- An account is an address that can sign in. Rows elsewhere refer to people by address, never by account.
create table if not exists identity.accounts (
  id              uuid primary key default gen_random_uuid(),
  email           text not null unique check (email = lower(email)),
  password_hash   text,
  created_at      timestamptz not null default now(),
  last_sign_in_at timestamptz,
  ai_day          date,
  ai_requests     int not null default 0,              -- on ai_day
  -- Who set the password for the account's owner: an address, or 'platform' for the platform's owner. Null: the owner of the
  -- account set it, on a device that signed in by a mailed link or by such a password.
  lender          text,
  -- Whether the account was moved to its address, and nobody has signed in by a link mailed there since.
  has_moved       boolean not null default false
);

-- One row per signed-in device. Its secret doesn't change while the device is signed in. So tabs that renew at the same
-- moment, or a phone that never got the answer, can't lock anybody out.
create table if not exists identity.sessions (
  secret_hash bytea primary key,
  -- The name of the session in tokens. A token is valid while its device is signed in under the address in the token.
  id          uuid not null unique default gen_random_uuid(),
  account_id  uuid not null references identity.accounts on delete cascade,
  ends_at     timestamptz,                             -- set when somebody else corrects the account's address
  created_at  timestamptz not null default now(),
  renewed_at  timestamptz not null default now(),
  lender      text                                     -- as in accounts; null also after a mailed link
);
create index if not exists idx_sessions_account on identity.sessions (account_id);

/*
 * Returns whether a key opens an account now. A borrowed key opens it until it holds something of anybody but the lender:
 * another coach, work for others, trainees of its own. A coach who only asks to train somebody counts only once that
 * person has agreed. Keys lent by the platform's owner always open.
 *
 * This runs at each request with a borrowed key. It is a single statement, because calls of small SQL functions would make
 * it ten times as slow.
 */
create or replace function identity.opens(p_lender text, p_email text) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  return p_lender is null or p_lender = 'platform' or not (
    -- The present coach or studio, or else the last one.
    p_lender <> coalesce(
      (select coalesce(nullif(coach_email, ''), studio_owner_email) from clients
       where email = p_email and agreed_at is not null),
      (select coach_email from private.former_coaches where client_email = p_email and agreed_at is not null
       order by left_at desc limit 1),
      p_lender)
    or exists (
      select from coach_deputies where deputy_email = p_email and senior_email <> p_lender and agreed_at is not null)
    or exists (select from studio_coaches where coach_email = p_email and studio_owner_email <> p_lender)
    or exists (select from private.former_seniors where deputy_email = p_email and senior_email <> p_lender)
    or exists (select from clients where coach_email = p_email or studio_owner_email = p_email)
    or exists (select from private.seniors where email = p_email)
    or exists (
      select from coaches
      where email = p_email and (is_presenter or email = (select brand_coach from private.settings)))
    or exists (select from private.settings where lower(admin_email) = p_email));
end $$;

/* Returns who counts as the lender of a password that `p_by` sets for an account. */
create or replace function identity.lender_of(p_by text, p_email text) returns text
language sql stable as
$$ select case when p_by = p_email then null when private.is_owner(p_by) then 'platform' else p_by end $$;

/* Returns the session of the caller's device. */
create or replace function identity.session() returns identity.sessions
language sql stable parallel safe as
$$ select s from identity.sessions s where id = nullif(current_setting('request.session', true), '')::uuid $$;

/* Returns whether the caller signed in with a key of their own, which proves that they read the address's mail. */
create or replace function identity.has_own_key() returns boolean
language sql stable as $$
  select exists (select from identity.session() s join identity.accounts a on a.id = account_id
                 where s.lender is null and not has_moved)
$$;

/* Returns whether an account was moved to this address, and nobody has signed in by a link mailed there since. */
create or replace function identity.has_moved(p_email text) returns boolean
language sql stable as $$ select exists (select from identity.accounts where email = p_email and has_moved) $$;

-- When keys end, the password ends first. That waits for anybody who is just signing in with it, so their session ends too.

/* Ends all keys of an account. Its owner can sign in by a mailed link. */
create or replace function identity.end_keys(p_email text) returns void
language sql as $$
  update identity.accounts set password_hash = null, lender = null, has_moved = false where email = p_email;
  delete from identity.sessions where account_id = (select id from identity.accounts where email = p_email);
$$;

/* Ends the keys that others hold when the owner of the address signs in by a mailed link. Keys from their present coach
   and from the platform's owner stay, unless the account was moved here: then everybody who had it before is signed out. */
create or replace function identity.receive_owner(p_email text) returns void
language plpgsql as $$
declare
  coach constant text := (select coalesce(nullif(coach_email, ''), studio_owner_email) from public.clients
                          where email = p_email and agreed_at is not null);
begin
  if identity.has_moved(p_email) then
    perform identity.end_keys(p_email);
    return;
  end if;
  update identity.accounts set password_hash = null, lender = null
  where email = p_email and lender not in ('platform', coalesce(coach, ''));
  delete from identity.sessions s using identity.accounts a
  where a.id = s.account_id and a.email = p_email and s.lender not in ('platform', coalesce(coach, ''));
end $$;

/* Moves an account to a new address. Whoever changes their own address keeps their keys. If somebody else corrects it, the
   mail of the old address may be another person's. So the password that was set by that mail ends at once, and devices
   after half a day, which lets the person finish a workout. Links that were mailed to the old address don't move. An empty
   account at the new address is replaced (`private.check_new_address`). */
create or replace function identity.move(p_old text, p_new text, p_by_themselves boolean) returns void
language plpgsql as $$
begin
  delete from identity.accounts where email = p_new and exists (select from identity.accounts where email = p_old);
  update identity.accounts set email = p_new, has_moved = true,
    password_hash = case when p_by_themselves or lender is not null then password_hash end
  where email = p_old;
  update identity.sessions s set ends_at = least(ends_at, now() + interval '12 hours')
  from identity.accounts a
  where a.id = s.account_id and a.email = p_new and s.lender is null and not p_by_themselves;
  update identity.accounts set lender = p_new where lender = p_old;
  update identity.sessions set lender = p_new where lender = p_old;
end $$;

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
