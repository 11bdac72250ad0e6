-- Studios: their class types, their weekly timetable, the dated classes made from it, and the coaches who ask to teach
-- them. A studio is identified by its owner's address.

create table if not exists studios (
  owner_email text primary key,
  name        text,
  created_at  timestamptz not null default now(),
  updated_at  timestamptz not null default now()
);
call private.people_write('studios');

create table if not exists studio_class_types (
  id                  bigint generated always as identity primary key,
  owner_email         text not null,
  name                text not null,
  color               text not null default '#6d8cff',
  default_coach_email text,
  default_capacity    int not null default 8,
  duration_min        int not null default 60,
  created_at          timestamptz not null default now()
);
create index if not exists idx_class_types_owner on studio_class_types (owner_email);
call private.people_write('studio_class_types', names => 'default_coach_email');

-- The weekly timetable. A removed class stays with `active` false.
create table if not exists studio_recurring_classes (
  id            bigint generated always as identity primary key,
  owner_email   text not null,
  class_type_id bigint references studio_class_types on delete cascade,
  weekday       int not null check (weekday between 0 and 6), -- 0: Sunday
  start_time    text not null,                                -- "18:30"
  duration_min  int not null default 60,
  coach_email   text,                                         -- empty: the class type's coach
  max_trainees  int not null default 8,
  active        boolean not null default true,
  created_at    timestamptz not null default now()
);
create index if not exists idx_recurring_owner on studio_recurring_classes (owner_email, weekday);
create index if not exists idx_recurring_class_type on studio_recurring_classes (class_type_id);
call private.people_write('studio_recurring_classes', names => 'coach_email');

-- Dated classes. They stay when their class type or timetable row is deleted, so neither is a foreign key.
create table if not exists studio_slots (
  id            bigint generated always as identity primary key,
  owner_email   text not null,
  slot_start    timestamptz not null,
  slot_end      timestamptz,
  max_trainees  int not null default 1,
  class_type_id bigint,
  coach_email   text,
  recurring_id  bigint,                              -- empty: a one-off class
  title         text,
  status        text not null default 'scheduled',   -- scheduled, done, cancelled
  visible       boolean not null default true,       -- false: hidden from trainees
  booked_count  int not null default 0,              -- updated by private.fn_studio_recount
  created_at    timestamptz not null default now(),
  updated_at    timestamptz not null default now()
);
create index if not exists idx_slots_owner on studio_slots (owner_email, slot_start);
create index if not exists idx_slots_start on studio_slots (slot_start);
-- One class per timetable row and day, also if two people open the week at once. The index starts with the owner,
-- because another studio could write the same `recurring_id`.
create unique index if not exists uq_slot_of_template
  on studio_slots (owner_email, recurring_id, ((slot_start at time zone 'Asia/Jerusalem')::date))
  where recurring_id is not null;
call private.people_write('studio_slots', but => 'booked_count', names => 'coach_email');
create or replace trigger trg_written_state before update on studio_slots
  for each row execute function private.written_now();

-- Requests by studio coaches to teach a class.
create table if not exists studio_coach_bookings (
  id          bigint generated always as identity primary key,
  slot_id     bigint not null references studio_slots on delete cascade,
  owner_email text not null,
  coach_email text not null,
  status      text not null default 'pending',       -- pending, approved, rejected
  gave_way    boolean not null default false,        -- rejected only because another coach was approved
  created_at  timestamptz not null default now(),
  unique (slot_id, coach_email)
);
create index if not exists idx_coach_bookings_owner on studio_coach_bookings (owner_email);
create index if not exists idx_coach_bookings_coach on studio_coach_bookings (coach_email);
call private.people_write('studio_coach_bookings', but => 'gave_way');

/* Returns the studio where the caller trains, or null if it is closed. */
create or replace function my_studio() returns text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp as $$
begin
  return (select studio_owner_email from clients where email = caller_email() and private.has_studio(studio_owner_email));
end $$;

/* Returns the open studios where the caller is an active coach. */
create or replace function coached_studios() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 2 as $$
begin
  return query
    select studio_owner_email from studio_coaches
    where coach_email = as_coach() and status = 'active' and private.has_studio(studio_owner_email);
end $$;

/* Returns the studios whose timetable the caller can see: their own, those where they coach, and the one
   where they train. */
create or replace function my_studios() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 3 as $$
begin
  return query select caller_email() union select coached_studios() union select my_studio();
end $$;

/* Returns the names of the coaches whom the caller's screens mention: those with whom the caller trains or works, those of
   their studios, and those with whom a studio's members train. */
create or replace function coach_names() returns table (email text, name text)
language sql stable security definer set search_path = public, pg_temp as $$
  select email, btrim(name) from coaches
  where btrim(name) <> '' and email in (
    select my_coaches() union select my_studios()
    union select coach_email from studio_coaches where studio_owner_email in (select my_studios())
    union select coach_email from clients where studio_owner_email in (select as_coach() union select coached_studios()))
$$;

grant execute on function my_studio(), coached_studios(), my_studios(), coach_names() to signed_in;

-- Everybody in a studio can read its timetable, but only its owner can change it.
do $$
declare timetable text;
begin
  foreach timetable in array array['studios', 'studio_class_types', 'studio_recurring_classes', 'studio_slots'] loop
    execute format('drop policy if exists studio_sel on %I', timetable);
    execute format('create policy studio_sel on %I for select to signed_in using (
      owner_email in (select my_studios()) or (select is_admin()))', timetable);
    execute format('drop policy if exists studio_owner_all on %I', timetable);
    execute format('create policy studio_owner_all on %I for all to signed_in using (
      owner_email = (select caller_email()) or (select is_admin()))', timetable);
  end loop;
end $$;

-- Sets the row's studio to that of its class, whatever the writer sent. If the writer can't see the class, the studio
-- stays null and the row is refused.
create or replace function fn_studio_of_class() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  new.owner_email := (select owner_email from studio_slots where id = new.slot_id);
  return new;
end $$;

create or replace trigger trg_studio_of_class before insert on studio_coach_bookings
  for each row execute function fn_studio_of_class();

/* Returns the name under which people know a class. */
create or replace function private.class_name(class studio_slots) returns text
language sql stable as $$
  select coalesce((select name from studio_class_types where id = class.class_type_id), nullif(class.title, ''), 'שיעור')
$$;

/* Rejects the other requests when one coach is approved, because a class has only one coach. */
create or replace function private.settle_requests() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  update studio_coach_bookings set status = 'rejected', gave_way = true
  where slot_id = new.slot_id and id <> new.id and status <> 'rejected';
  update studio_coach_bookings set gave_way = false where id = new.id and gave_way;
  return null;
end $$;

create or replace trigger trg_settle_requests after update of status on studio_coach_bookings
  for each row when (new.status = 'approved' and old.status <> 'approved') execute function private.settle_requests();

/* When an approved coach withdraws, or the studio's owner takes the approval back, the requests that were rejected for it
   wait again. The owner is told of a withdrawal: the class may be without a coach, and the members come. */
create or replace function private.reopen_requests() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  class studio_slots;
begin
  select * into class from studio_slots where id = old.slot_id and slot_start > now() and status <> 'cancelled'
  for no key update;
  if not found or exists (select from studio_coach_bookings where slot_id = class.id and status = 'approved') then
    return null;
  end if;
  update studio_coach_bookings set status = 'pending', gave_way = false where slot_id = class.id and gave_way;
  if tg_op = 'DELETE' and old.coach_email = caller_email() then
    insert into coach_notifications (coach_email, client_email, client_name, data)
    select old.owner_email, old.coach_email,
      private.shown_name((select name from coaches where email = old.coach_email), old.coach_email), jsonb_build_object(
        'kind', 'teacher_withdrew', 'slot_id', class.id, 'slot_start', class.slot_start, 'class', private.class_name(class));
  end if;
  return null;
end $$;

create or replace trigger trg_reopen_requests after update of status on studio_coach_bookings
  for each row when (old.status = 'approved' and new.status <> 'approved') execute function private.reopen_requests();
create or replace trigger trg_reopen_requests_after_delete after delete on studio_coach_bookings
  for each row when (old.status = 'approved') execute function private.reopen_requests();

-- Trainees can see who was approved to teach a class, but not who else asked.
create policy scb_sel on studio_coach_bookings for select to signed_in using (
  coach_email = (select caller_email()) or owner_email = (select as_coach())
  or status = 'approved' and owner_email = (select my_studio()) or (select is_admin()));

create policy scb_ins on studio_coach_bookings for insert to signed_in with check (
  coach_email = (select caller_email()) and owner_email in (select coached_studios()) and status = 'pending');

create policy scb_upd on studio_coach_bookings for update to signed_in using (
  owner_email = (select as_coach()) or (select is_admin()));

create policy scb_del on studio_coach_bookings for delete to signed_in using (
  coach_email = (select caller_email()) or owner_email = (select as_coach()) or (select is_admin()));

/* Adds a new coach to a studio: their coach row, their place in the studio and their account, all or nothing. The
   account has no password yet; the server sets it next. Returns false if the address is already in use. Returns true if
   the same coach was added before and has never used the account, because the server's next step may have failed. */
create or replace function add_studio_coach(p_studio text, p_email text, p_name text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  address constant text := private.plain_address(p_email);
begin
  if exists (select from studio_coaches s join identity.accounts a on a.email = s.coach_email
             where s.studio_owner_email = p_studio and s.coach_email = address
               and a.password_hash is null and a.last_sign_in_at is null) then
    return true;
  end if;
  if is_known_address(address) or private.is_reserved(address, p_studio)
    or exists (select from identity.accounts where email = address) then
    return false;
  end if;
  insert into coaches (email, name, role) values (address, private.shown_name(p_name, address), 'regular');
  insert into studio_coaches (studio_owner_email, coach_email) values (p_studio, address);
  insert into identity.accounts (email) values (address);
  return true;
end $$;
grant execute on function add_studio_coach(text, text, text) to server;
