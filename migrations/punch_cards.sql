-- Punch cards: the sessions with which members of a studio pay for classes. Every change of a card is logged here.

create table if not exists studio_punch_log (
  id           bigint generated always as identity primary key,
  owner_email  text not null,
  client_email text not null,
  booking_id   bigint,
  delta        int not null,                    -- -1: a session was used, 1: one was added
  reason       text,
  by_email     text,
  created_at   timestamptz not null default now()
);
create index if not exists idx_punch_log_owner on studio_punch_log (owner_email, created_at desc);
create index if not exists idx_punch_log_client on studio_punch_log (client_email);
call private.people_write('studio_punch_log');

create policy spl_sel on studio_punch_log for select to signed_in using (
  client_email = (select caller_email()) or owner_email = (select as_coach()) or (select is_admin()));

/* Signs a change made by hand with the caller's address, whatever was sent. */
create or replace function private.sign_punch() returns trigger
language plpgsql as $$ begin new.by_email := caller_email(); return new; end $$;

create or replace trigger trg_sign_punch before insert on studio_punch_log
  for each row when (current_user = 'signed_in') execute function private.sign_punch();

create policy spl_ins on studio_punch_log for insert to signed_in with check (
  owner_email = (select as_coach()) and client_email in (select my_studio_members())
  or (select is_admin()));

/* Corrects by hand how many sessions a member's card holds, if it still holds what the caller was shown. */
create or replace function correct_sessions(p_client text, p_shown int, p_holds int) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me     constant text := private.must_be_signed_in();
  studio text;
  held   int;
begin
  select coalesce(studio_owner_email, me), coalesce(sessions_remaining, 0) into studio, held from clients
  where email = p_client and (as_coach() = coalesce(studio_owner_email, coach_email) or is_admin())
  for no key update;
  if not found then raise exception 'המתאמן לא רשום בסטודיו שלך'; end if;
  p_holds := greatest(0, p_holds);
  if held = p_holds then return; end if;
  perform private.must_be_shown(held, coalesce(p_shown, 0), 'הכרטיסייה');
  update clients set sessions_remaining = p_holds where email = p_client;
  insert into studio_punch_log (owner_email, client_email, delta, reason, by_email)
  values (studio, p_client, p_holds - held, 'manual', me);
end $$;
grant execute on function correct_sessions(text, int, int) to signed_in;

-- Every hour, the server charges the cards for the bookings of the next 24 hours.

/* Returns the bookings to charge, also those of classes that began less than three hours ago. Trainees who were moved up
   shortly before pay only once the class has begun. */
create or replace function due_punches() returns setof bigint
language sql stable security definer set search_path = public, pg_temp as $$
  select b.id from studio_slots s join studio_bookings b on b.slot_id = s.id
  where s.slot_start between now() - interval '3 hours' and now() + interval '24 hours'
    and b.status = 'booked' and not b.punched and (s.slot_start <= now() or not b.pays_at_start)
  order by s.slot_start, b.id
$$;

/* Takes one session off the card for a booking, only once. Returns
     punched  a session was taken
     frozen   the trainee is frozen; the server tries again while the class is due
     gone     the booking was cancelled or is already charged */
create or replace function punch_booking(p_booking bigint) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  booking studio_bookings;
begin
  select * into booking from studio_bookings where id = p_booking and status = 'booked' and not punched for no key update;
  if not found then return 'gone'; end if;
  if exists (select from clients where email = booking.client_email and frozen_until >= current_date) then
    return 'frozen';
  end if;
  update studio_bookings set punched = true where id = p_booking;
  update clients set sessions_remaining = greatest(0, coalesce(sessions_remaining, 0) - 1)
  where email = booking.client_email;
  insert into studio_punch_log (owner_email, client_email, booking_id, delta, reason, by_email)
  values (booking.owner_email, booking.client_email, p_booking, -1, 'auto_punch_24h', 'system');
  return 'punched';
end $$;
grant execute on function due_punches(), punch_booking(bigint) to server;
