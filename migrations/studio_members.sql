-- The members of a studio: what its owner can see of them, and what happens to their bookings when they leave.

/* Ends a membership. `old` is the member's row until now. Cancels their future bookings, which would otherwise cost
   sessions, and removes them from waiting lists. Sessions that they paid for stay on their card. */
create or replace procedure private.leave_studio(old clients)
language sql security definer set search_path = public, pg_temp as $$
  delete from studio_waitlist -- or they would be booked again
  where owner_email = old.studio_owner_email and client_email = old.email;
  update studio_bookings b set status = 'cancelled', cancelled_at = now()
  from studio_slots s
  where s.id = b.slot_id and s.slot_start > now()
    and b.owner_email = old.studio_owner_email and b.client_email = old.email and b.status <> 'cancelled';
  select private.leave_coach(old, old.studio_owner_email) where old.studio_owner_email is distinct from old.coach_email;
$$;

/* Removes a member from the caller's studio, whoever their coach is. Returns whether they were a member. */
create or replace function remove_from_studio(p_client text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  member clients;
begin
  perform private.must_be_signed_in();
  select * into member from clients
  where email = p_client and (studio_owner_email = as_coach() or is_admin()) for update;
  if member.studio_owner_email is null then return false; end if;
  call private.leave_studio(member);
  update clients set studio_owner_email = null, client_type = 'coaching' where email = p_client;
  return true;
end $$;
grant execute on function remove_from_studio(text) to signed_in;

/* Returns what a studio's owner needs to know about members at the door. Only the members' coaches see more. */
create or replace function studio_people() returns table (
  email text, name text, phone text, plan_type text, coaching_end date, coach_email text, sessions_remaining int,
  frozen_until date
)
language sql stable security definer set search_path = public, pg_temp as $$
  select c.email, c.name, c.phone,
    case when private.has_period(c) then c.plan_type end, case when private.has_period(c) then c.coaching_end end,
    c.coach_email, coalesce(c.sessions_remaining, 0), c.frozen_until
  from clients c where c.studio_owner_email = caller_email() and private.has_studio(caller_email())
$$;

/* Returns what a studio's coach needs to know about the members who come to its classes. */
create or replace function people_in_classes(p_emails text[]) returns table (
  email text, name text, phone text, plan_type text, coaching_end date, coach_email text
)
language sql stable security definer set search_path = public, pg_temp as $$
  select c.email, c.name, c.phone,
    case when private.has_period(c) then c.plan_type end, case when private.has_period(c) then c.coaching_end end,
    c.coach_email
  from clients c where c.email = any (p_emails) and c.studio_owner_email in (select coached_studios())
$$;
grant execute on function studio_people(), people_in_classes(text[]) to signed_in;
