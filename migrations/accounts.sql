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

create or replace procedure private.remember_senior(new coaches)
language sql security definer set search_path = public, pg_temp as
$$ insert into private.seniors values (new.email) on conflict do nothing $$;

/*
 * Returns what a coach may do with somebody else's account:
 *   all       set its password, change its address, delete it
 *   password  only set its password, because the account also holds what a trainee shares with an earlier coach or a studio,
 *             or is that of a studio's coach
 *   first     give a deputy who has never signed in their password
 *   asked     nothing yet: the coach asks to train this person, who hasn't agreed
 *   closed    nothing, although they train or work with this coach: the account also holds other work of a coach
 *   none
 * So a coach manages only accounts that a password from this coach would open.
 */
create or replace function account_right(p_caller text, p_email text) returns text
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  trainee  clients;
  is_coach boolean;
  by_work  text;                                       -- what the caller may do because this person works for them
begin
  if private.is_owner(p_caller) then return 'all'; end if;
  if not manages_accounts(p_caller) then return 'none'; end if;
  select * into trainee from clients where email = p_email;
  -- A studio manages its members' accounts unless they train with somebody else.
  is_coach := coalesce(nullif(trainee.coach_email, ''), trainee.studio_owner_email) is not distinct from p_caller;
  if p_email = p_caller then return case when is_coach then 'all' else 'none' end; end if;

  by_work := case
    when exists (select from studio_coaches where studio_owner_email = p_caller and coach_email = p_email) then 'password'
    when exists (select from coach_deputies where senior_email = p_caller and deputy_email = p_email
                 and active and agreed_at is not null) then 'first' end;
  if identity.opens(p_caller, p_email) then
    if is_coach and not trainee.is_asked and not exists (select from coaches where email = p_email) then
      return case when trainee.studio_owner_email <> p_caller
        or exists (select from private.former_coaches where client_email = p_email and coach_email <> p_caller)
        then 'password' else 'all' end;
    elsif by_work is not null
      and not exists (select from coaches where email = p_email and role is distinct from 'regular') then
      return by_work;
    end if;
  end if;
  return case
    when is_coach and trainee.is_asked then 'asked'
    when is_coach or by_work is not null then 'closed'
    else 'none' end;
end $$;

/* Returns whether somebody with this address works here, or trained here before. A past with the coach `p_but` doesn't
   count. */
create or replace function private.has_past(p_email text, p_but text) returns boolean
language sql stable as $$
  select not identity.opens(p_but, p_email) -- it holds something of somebody else
    or exists (select from coaches where email = p_email)
    or exists (select from coach_deputies where senior_email = p_email or deputy_email = p_email and agreed_at is not null)
    or exists (select from studio_coaches where coach_email = p_email)
    or exists (select from private.former_coaches where client_email = p_email and coach_email <> p_but)
$$;

/* Returns whether an address already belongs to somebody. Whoever moved to it would take that person's place. */
create or replace function private.is_taken(p_email text, p_but text) returns boolean
language sql stable as
$$ select exists (select from clients where email = p_email) or private.has_past(p_email, p_but) $$;

create or replace function is_known_address(p_email text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$ select private.is_taken(p_email, '') $$;

/* Returns whether an address gets sign-in links even when somebody asks for many. A request for the self-serve track alone
   doesn't count: anybody can send one with any address, and could then flood it with mail. */
create or replace function private.gets_links(p_email text) returns boolean
language sql stable as $$
  select exists (select from identity.accounts where email = p_email)
    or exists (select from clients c where email = p_email and not private.is_open_request(c))
    or private.has_past(p_email, '')
$$;

/* Returns whether somebody is a coach, a trainee or the owner here. People who have only asked to become one aren't. */
create or replace function is_member(p_email text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select private.is_coach(p_email) or exists (select from clients c where email = p_email and private.trains(c))
$$;

grant execute on function
  manages_accounts(text), account_right(text, text), is_known_address(text), is_member(text) to server;
