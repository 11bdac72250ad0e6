-- Who may manage whose sign-in account. The server function `admin` and the procedures that change
-- addresses all ask here.

/* Returns whether this coach may manage accounts at all. */
create or replace function manages_accounts(p_caller text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select private.is_owner(p_caller)
    or exists (select from coaches where email = p_caller and role in ('senior', 'studio_owner'))
$$;

-- Everybody who has ever had trainees of their own. After such a coach is removed, the trainees' rows still name them,
-- and much of what is stored about the trainees opens to their address. So it must never become anybody else's.
create table if not exists private.seniors (
  email text primary key
);

create or replace function private.remember_senior() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into private.seniors values (new.email) on conflict do nothing;
  return null;
end $$;

create or replace trigger trg_remember_senior after insert or update of role on coaches
  for each row when (new.role in ('senior', 'studio_owner', 'admin')) execute function private.remember_senior();

/* Returns whether an address belongs to somebody who has or had trainees here, or who worked with another coach's
   trainees as a deputy. Work for the senior coach `p_but` doesn't count. */
create or replace function private.is_coachs_address(p_email text, p_but text default null) returns boolean
language sql stable as $$
  select exists (select from private.seniors where email = p_email)
    or exists (select from clients where p_email in (coach_email, studio_owner_email))
    or exists (select from pending_changes where deputy_email = p_email and senior_email is distinct from p_but)
    or exists (select from coaching_splits where deputy_email = p_email and senior_email is distinct from p_but)
    or exists (select from receipts where split_deputy_email = p_email and coach_email is distinct from p_but)
    or exists (select from coach_meetings m where coach_email = p_email and not exists (
      select from clients where email = m.client_email and coach_email = p_but))
$$;

/*
 * Returns what a person may do with somebody else's account:
 *   all       set its password, change its address, delete it
 *   keys      the same, except deleting it, because it also holds what the trainee logged with an earlier coach
 *   waits     nothing yet: the trainee had another coach, and the account holds what those two wrote to each other. By
 *             first opening the app, the trainee agrees to the new coach
 *   open      give a deputy without an account their first password
 *   password  only set the password: a studio for its coach, while the coach works for nobody else
 *   none
 * No coach may manage the account of somebody who has a panel or works for others, because it reaches other people's
 * trainees. A row that a senior coach wrote about them doesn't mean that they agreed.
 */
create or replace function account_right(p_caller text, p_email text) returns text
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  trainee clients;
  works_for_others constant boolean :=
    exists (select from coach_deputies
            where deputy_email = p_email and senior_email <> p_caller and agreed_at is not null)
    or exists (select from studio_coaches where coach_email = p_email and studio_owner_email <> p_caller);
begin
  if private.is_owner(p_caller) then return 'all'; end if;
  if not manages_accounts(p_caller) or private.is_owner(p_email) then return 'none'; end if;

  select * into trainee from clients where email = p_email;
  if p_email <> p_caller and private.is_coachs_address(p_email, p_but => p_caller) then return 'none'; end if;
  -- A studio manages its members' accounts unless they train with somebody else.
  if p_caller = coalesce(nullif(trainee.coach_email, ''), trainee.studio_owner_email)
     and (p_email = p_caller or not works_for_others and not exists (select from coaches where email = p_email)) then
    return case
      when not exists (select from private.former_coaches where client_email = p_email and coach_email <> p_caller) then 'all'
      when trainee.last_seen is null then 'waits'
      else 'keys' end;
  end if;

  -- Somebody who can only read, and works for nobody but the caller.
  if not works_for_others
     and not exists (select from coaches where email = p_email and role is distinct from 'regular')
     and (trainee.email is null or trainee.coach_email = p_caller or trainee.is_asked) then
    if exists (select from studio_coaches where studio_owner_email = p_caller and coach_email = p_email) then
      return 'password';
    elsif exists (select from coach_deputies where senior_email = p_caller and deputy_email = p_email
                  and active and agreed_at is not null) then
      return 'open';
    end if;
  end if;
  return 'none';
end $$;

/* Returns whether an address already belongs to somebody. Whoever moved to it would take that person's place. */
create or replace function is_known_address(p_email text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select private.is_owner(p_email) or private.is_coachs_address(p_email)
    or exists (select from clients where email = p_email)
    or exists (select from coaches where email = p_email)
    or exists (select from coach_deputies where p_email in (senior_email, deputy_email))
    or exists (select from studio_coaches where coach_email = p_email)
    or exists (select from private.former_coaches where client_email = p_email)
$$;

/* Returns whether somebody is a coach, a trainee or the owner here. People who have only asked to become one aren't. */
create or replace function is_member(p_email text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select private.is_coach(p_email) or exists (select from clients c where email = p_email and private.trains(c))
$$;

grant execute on function
  manages_accounts(text), account_right(text, text), is_known_address(text), is_member(text) to server;
