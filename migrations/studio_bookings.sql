-- Bookings of a studio's classes, and the waiting list, from which free places are filled automatically.
--
-- Everything that changes who attends a class first locks the class and then counts its bookings, so that two people
-- can't get the last place at the same moment.

create table if not exists studio_bookings (
  id           bigint generated always as identity primary key,
  slot_id      bigint not null references studio_slots on delete cascade,
  owner_email  text not null,
  client_email text not null,
  coach_email  text,                            -- the trainee's coach in this class; empty: moved up from the list
  workout      text,                            -- written by the studio's owner
  status       text not null default 'booked',  -- booked, cancelled, completed
  punched      boolean not null default false,  -- a session was taken off the trainee's card for it
  credited     boolean not null default false,
  attended     boolean,                         -- empty: not marked, counts as present
  created_at   timestamptz not null default now(),
  cancelled_at timestamptz,
  -- Set while a trainee who was moved up from the waiting list hasn't been notified.
  moved_up     boolean not null default false,
  -- Moved up shortly before the class would be charged, or later. So it is charged only once the class begins: until then,
  -- the trainee, who may have been asleep, cancels for free.
  pays_at_start boolean not null default false
);
create index if not exists idx_bookings_owner on studio_bookings (owner_email, slot_id);
create index if not exists idx_bookings_client on studio_bookings (client_email);
create index if not exists idx_bookings_slot on studio_bookings (slot_id);
-- The trainee can book again after cancelling. The cancelled row stays.
create unique index if not exists uq_booking_place
  on studio_bookings (slot_id, client_email) where status <> 'cancelled';
create index if not exists idx_bookings_moved_up on studio_bookings (id) where moved_up;
call private.people_write('studio_bookings', a_day => 1000, but => 'moved_up,pays_at_start');

create table if not exists studio_waitlist (
  id           bigint generated always as identity primary key,
  owner_email  text not null,
  slot_id      bigint not null references studio_slots on delete cascade,
  client_email text not null,
  created_at   timestamptz not null default now(),
  unique (slot_id, client_email)
);
create index if not exists idx_waitlist_slot on studio_waitlist (slot_id, created_at);
create index if not exists idx_waitlist_owner on studio_waitlist (owner_email);
create index if not exists idx_waitlist_client on studio_waitlist (client_email);
call private.people_write('studio_waitlist', a_day => 1000);

create or replace function private.taken_places(p_slot bigint) returns bigint
language sql stable as
$$ select count(*) from studio_bookings where slot_id = p_slot and status <> 'cancelled' $$;

create or replace function private.has_place(p_slot bigint, p_client text) returns boolean
language sql stable as $$
  select exists (
    select from studio_bookings where slot_id = p_slot and client_email = p_client and status <> 'cancelled')
$$;

/* Returns whether a session was already taken off the trainee's card for this class, for a booking cancelled later. */
create or replace function private.is_paid(p_slot bigint, p_client text) returns boolean
language sql stable as
$$ select exists (select from studio_bookings where slot_id = p_slot and client_email = p_client and punched) $$;

/* Returns whether the trainee's card holds a session that no other booking in the studio will use. Classes that began
   more than three hours ago are no longer charged, so they use none. */
create or replace function private.has_free_session(p_studio text, p_client text) returns boolean
language sql stable as $$
  select coalesce((select sessions_remaining from clients where email = p_client), 0) > (
    select count(*) from studio_bookings b join studio_slots s on s.id = b.slot_id
    where b.client_email = p_client and b.owner_email = p_studio
      and b.status <> 'cancelled' and not b.punched and s.slot_start > now() - interval '3 hours')
$$;

/* Returns why a trainee can't get a place in a class, or null. With `p_waits`: why they can't wait for one. A free place is
   such a reason, because nothing would ever move them up. */
create or replace function private.refusal(class studio_slots, p_client text, p_waits boolean default false) returns text
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select case
    when (select frozen_until from clients where email = p_client) >= current_date then
      'המנוי מוקפא ❄️' || case when p_waits then '' else ' — פנה לבעל הסטודיו להפשרה' end
    when class.slot_start <= now() then 'לא ניתן להשתבץ — השיעור כבר התחיל'
    when class.status = 'cancelled' or not class.visible then 'השיעור לא פתוח להרשמה'
    when p_waits then case when private.taken_places(class.id) < class.max_trainees then 'יש מקום בשיעור — אפשר להשתבץ' end
    when not (private.is_paid(class.id, p_client) or private.has_free_session(class.owner_email, p_client)) then
      'כל האימונים בכרטיסייה כבר משובצים — בטל שיבוץ או פנה לבעל הסטודיו'
    when private.taken_places(class.id) >= class.max_trainees then 'השעה מלאה 😕'
  end
$$;

/* Books a place for the caller. Takes only the class and the coach from what they sent, and sets
   everything else itself. */
create or replace procedure private.fn_studio_book(inout new studio_bookings)
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  class studio_slots;
begin
  select * into class from studio_slots where id = new.slot_id for no key update;
  new.owner_email := class.owner_email;
  new.status := 'booked';
  new.punched := private.is_paid(new.slot_id, new.client_email);
  new.credited := false;
  new.attended := null;
  new.workout := null;
  new.cancelled_at := null;
  -- The coach must belong to the studio or be the trainee's own. Anybody else would learn about the trainee's booking.
  if new.coach_email not in (new.owner_email, coalesce(my_coach(), '')) and not exists (
    select from studio_coaches where (studio_owner_email, coach_email) = (new.owner_email, new.coach_email)) then
    new.coach_email := null;
  end if;
  if new.client_email is distinct from caller_email() or new.owner_email is distinct from my_studio() then
    return; -- the row rule refuses this, and tells nothing about the class
  end if;
  if private.has_place(new.slot_id, new.client_email) then
    return; -- the unique index reports that they already have a place
  end if;

  -- Also locks the trainee's row. Two parallel bookings in two classes could otherwise both use the last session.
  perform from clients where email = new.client_email for no key update;
  perform private.refuse(private.refusal(class, new.client_email));
  delete from studio_waitlist where slot_id = new.slot_id and client_email = new.client_email;
end $$;

/* Decides what people may change in a booking. */
create or replace procedure private.guard_studio_booking(old studio_bookings, new studio_bookings)
language plpgsql set search_path = public, pg_temp as $$
declare
  own_columns constant text[] := '{status,cancelled_at}';
begin
  -- The booking cost the trainee a session, so it can't move to somebody else.
  if (new.slot_id, new.owner_email, new.client_email)
    is distinct from (old.slot_id, old.owner_email, old.client_email) then
    raise exception 'אי אפשר להעביר שיבוץ לשיעור אחר או למתאמן אחר' using errcode = '42501';
  end if;
  if old.owner_email = caller_email()
    or old.coach_email = caller_email() and old.owner_email in (select coached_studios()) then
    return;
  end if;
  if new.status <> 'cancelled' or to_jsonb(new) - own_columns <> to_jsonb(old) - own_columns then
    raise exception 'אפשר רק לבטל את השיבוץ' using errcode = '42501';
  end if;
  -- A class booked after the last hourly charge isn't paid yet, and cancelling now would make it free.
  if old.status <> 'cancelled' and exists (select from studio_slots where id = old.slot_id and slot_start <= now()) then
    raise exception 'השיעור כבר התחיל. רק הסטודיו יכול לבטל עכשיו את השיבוץ';
  end if;
end $$;

/* Stores the number of taken places with the class, because trainees can't read each other's bookings. */
create or replace procedure private.fn_studio_recount(p_class bigint)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform from studio_slots where id = p_class for no key update;
  update studio_slots set booked_count = private.taken_places(p_class) where id = p_class;
end $$;

/* Names a class and its time: "יוגה · יום רביעי, 23.12, 18:15". */
create or replace function private.class_and_time(class studio_slots) returns text
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select format('%s · יום %s, %s', private.class_name(class),
    (array['ראשון', 'שני', 'שלישי', 'רביעי', 'חמישי', 'שישי', 'שבת'])[extract(dow from class.slot_start) + 1],
    to_char(class.slot_start, 'FMDD.FMMM, HH24:MI'))
$$;

/* Returns whether a trainee who gets a place at `p_at` would have less than twelve hours to cancel it for free, because
   cards are charged 24 hours before a class. Twelve hours always include some when people are awake. For a Sunday's class,
   Saturday doesn't count: many don't use their phone then. */
create or replace function private.is_short_notice(p_start timestamptz, p_at timestamptz) returns boolean
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select p_start < p_at + interval '36 hours' + case extract(dow from p_start) when 0 then interval '24 hours' else '0' end
$$;

/* Gives free places to the people on the waiting list, first come, first served. Skips those who are frozen or have no
   session left, but they keep their position. */
create or replace procedure private.fn_studio_promote_waitlist(p_class bigint)
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  class   studio_slots;
  waiting text;
  is_paid boolean;
  is_late boolean;
begin
  select * into class from studio_slots where id = p_class for no key update;
  class.visible := true; -- a hidden class is filled too
  for waiting in select client_email from studio_waitlist where slot_id = class.id order by created_at, id loop
    if private.has_place(class.id, waiting) then
      delete from studio_waitlist where slot_id = class.id and client_email = waiting;
    end if;
    continue when private.refusal(class, waiting) is not null;
    -- Checks again with the trainee's row locked: they may be booking another class with their last session right now.
    perform from clients where email = waiting for no key update;
    continue when private.refusal(class, waiting) is not null;
    delete from studio_waitlist where slot_id = class.id and client_email = waiting;
    continue when not found; -- they have just left the list, or have a place

    is_paid := private.is_paid(class.id, waiting);
    is_late := not is_paid and private.is_short_notice(class.slot_start, now());
    insert into studio_bookings (slot_id, owner_email, client_email, punched, moved_up, pays_at_start)
    values (class.id, class.owner_email, waiting, is_paid, true, is_late);
    -- Sent in the trainee's chat with their own coach, because that is the only one they see.
    insert into messages (coach_email, client_email, sender_email, is_automatic, content)
    select coach, waiting, coach, true, concat_ws(E'\n',
      '🎉 התפנה מקום! שובצת אוטומטית לשיעור מרשימת ההמתנה — נתראה שם 💪', private.class_and_time(class),
      case when not is_paid then format('לא מגיע? אפשר לבטל באפליקציה עד %s השיעור, והאימון יישאר בכרטיסייה.',
        case when is_late then 'תחילת' else '24 שעות לפני' end) end)
    from (select coalesce(nullif(coach_email, ''), class.owner_email) as coach from clients where email = waiting) own;
  end loop;
end $$;

/* Returns how many classes a trainee booked and missed in the last three months. */
create or replace function private.missed_classes(p_client text) returns int
language sql stable as $$
  select count(*)::int from studio_bookings b join studio_slots s on s.id = b.slot_id
  where b.client_email = p_client and b.attended is false and s.slot_start > now() - interval '3 months'
$$;

create or replace procedure private.fn_no_show_count(new studio_bookings)
language sql security definer set search_path = public, pg_temp as
$$ update clients set no_show_count = private.missed_classes(email) where email = new.client_email $$;

/* Sends a trainee a message from their coach when the coach marks them as absent. Marking the same absence on several
   devices sends only one. */
create or replace procedure private.fn_tell_absent(new studio_bookings)
language sql security definer set search_path = public, pg_temp as $$
  insert into messages (coach_email, client_email, sender_email, is_automatic, content)
  select coach_email, email, coach_email, true,
    '📩 רשמנו שלא הגעת לאימון שנקבע. הכל בסדר? אם צריך לתאם מחדש — אני כאן. נשמור על הרצף 🙏'
  from clients where email = new.client_email and coach_email = as_coach()
$$;

create or replace trigger trg_studio_of_class before insert on studio_waitlist
  for each row execute function fn_studio_of_class();

create or replace function fn_studio_wait() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  class studio_slots;
begin
  if (new.owner_email = caller_email() or is_admin()
      or new.client_email = caller_email() and new.owner_email = my_studio()) is not true then
    return new; -- the row rule refuses this, and tells nothing about the class
  end if;
  select * into class from studio_slots where id = new.slot_id for no key update;
  perform private.refuse(private.refusal(class, new.client_email, p_waits => true));
  return new;
end $$;

create or replace trigger trg_studio_wait before insert on studio_waitlist
  for each row when (current_user = 'signed_in') execute function fn_studio_wait();

-- Bookings can't be deleted on their own, only with their class. A studio coach can read them only while coaching there.
create policy sb_sel on studio_bookings for select to signed_in using (
  client_email = (select caller_email()) or owner_email = (select as_coach())
  or owner_email in (select coached_studios()) or (select is_admin()));

create policy sb_ins on studio_bookings for insert to signed_in with check (
  client_email = (select caller_email()) and owner_email = (select my_studio()));

create policy sb_upd on studio_bookings for update to signed_in using (
  client_email = (select caller_email()) or owner_email = (select as_coach())
  or coach_email = (select caller_email()) and owner_email in (select coached_studios()) or (select is_admin()));

-- The waiting list. It turns into bookings automatically, so a studio can add only its own members.
create policy sw_sel on studio_waitlist for select to signed_in using (
  client_email = (select caller_email()) or owner_email = (select as_coach())
  or owner_email in (select coached_studios()) or (select is_admin()));

create policy sw_ins on studio_waitlist for insert to signed_in with check (
  client_email = (select caller_email()) and owner_email = (select my_studio())
  or owner_email = (select as_coach()) and client_email in (select my_studio_members())
  or (select is_admin()));

create policy sw_del on studio_waitlist for delete to signed_in using (
  client_email = (select caller_email()) or owner_email = (select as_coach()) or (select is_admin()));

/* Deletes a class with its bookings and its waiting list. A class of the weekly timetable stays as cancelled, or the
   timetable would create it again. Paid sessions aren't given back. Returns false if the class isn't the caller's or is
   already gone. */
create or replace function delete_class(p_slot bigint) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  class studio_slots;
begin
  perform private.must_be_signed_in();
  -- Locks the class first, so that a parallel booking finds it closed.
  select * into class from studio_slots where id = p_slot and (owner_email = as_coach() or is_admin()) for update;
  if not found then return false; end if;
  if class.recurring_id is null then
    delete from studio_slots where id = p_slot;
  else
    update studio_slots set status = 'cancelled' where id = p_slot;
    delete from studio_waitlist where slot_id = p_slot;
    update studio_bookings set status = 'cancelled', cancelled_at = now() where slot_id = p_slot and status <> 'cancelled';
  end if;
  return true;
end $$;
grant execute on function delete_class(bigint) to signed_in;

/* Returns the trainees who were moved up from a waiting list and haven't been notified yet. Returns each only once. */
create or replace function claim_moved_up()
returns table (booking_id bigint, client_email text, slot_start timestamptz, class text, pays_at_start boolean)
language sql security definer set search_path = public, pg_temp as $$
  with told as (update studio_bookings set moved_up = false where moved_up returning *)
  select told.id, told.client_email, s.slot_start, private.class_name(s), told.pays_at_start
  from told join studio_slots s on s.id = told.slot_id
  where told.status <> 'cancelled' and s.slot_start > now()
$$;
grant execute on function claim_moved_up() to server;
