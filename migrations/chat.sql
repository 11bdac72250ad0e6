-- The private chat between a trainee and their coach, and the group chat of a coach with all their trainees.

-- A thread belongs to a trainee and their registered coach, also when a deputy writes in it.
create table if not exists messages (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  client_email text not null,
  sender_email text not null,
  content      text,                                   -- can be empty if there is a file
  file_url     text,
  file_name    text,
  is_ai_reply  boolean not null default false,
  tokens_used  int,                                    -- credits charged for an automatic reply
  created_at   timestamptz not null default now(),
  entry        uuid,
  -- Nobody wrote this message: it is a reminder, a notice or an automatic reply. It says nothing about what its sender has
  -- written, answered or read.
  is_automatic boolean not null default false
);
create index if not exists idx_messages_thread on messages (coach_email, client_email, created_at desc);
create index if not exists idx_messages_client on messages (client_email, created_at desc);
create unique index if not exists idx_messages_once on messages (sender_email, entry);
call private.people_write('messages', but => 'is_ai_reply, tokens_used');

create policy msg_sel on messages for select to signed_in using (
  client_email = (select caller_email()) or coach_email = (select as_coach()) or (select is_admin()));

create policy msg_client_ins on messages for insert to signed_in with check (
  client_email = (select caller_email()) and sender_email = client_email and coach_email = (select my_coach()));

create policy msg_coach_ins on messages for insert to signed_in with check (
  coach_email = (select caller_email()) and sender_email = coach_email and client_email in (select my_trainees()));

create policy msg_del on messages for delete to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));

-- A deputy writes in the senior coach's thread, but as themselves.
create policy dep_sel_messages on messages for select to signed_in using (
  (coach_email, client_email) in (select * from deputy_threads()));

create policy dep_ins_messages on messages for insert to signed_in with check (
  client_email in (select deputy_trainees()) and sender_email = (select caller_email())
  and coach_email = (select c.coach_email from clients c where c.email = client_email));

-- When a coach or deputy last saw a trainee's chat, on whichever device.
create table if not exists seen_chats (
  reader_email text not null,
  client_email text not null,
  seen_at      timestamptz not null,
  primary key (client_email, reader_email)
);

/* Returns the chats that the caller reads as a coach or deputy. */
create or replace function private.own_threads() returns table (coach_email text, client_email text)
language sql stable set search_path = public, pg_temp as $$
  select coach_email, email from clients where coach_email = (select as_coach())
  union select * from deputy_threads()
$$;

/* Notes that the caller has seen a chat. `p_until` is when its last visible message was written. */
create or replace function see_chat(p_client text, p_until timestamptz) returns void
language sql security definer set search_path = public, pg_temp as $$
  insert into seen_chats as known (reader_email, client_email, seen_at)
  select caller_email(), client_email, least(p_until, now()) from private.own_threads() where client_email = p_client
  on conflict (client_email, reader_email) do update set seen_at = excluded.seen_at where known.seen_at < excluded.seen_at
$$;
grant execute on function see_chat(text, timestamptz) to signed_in;

/* Returns, by the trainee's address, how many messages are unread, and since when. Replies prove nothing, because coaches
   can also write without opening the chat, for example from an alert. What others have seen counts only until a deputy is
   shown the trainee (private.start_chat). */
create or replace function unread_messages() returns jsonb
language sql stable security definer set search_path = public, pg_temp as $$
  with thread as materialized ( -- without this, the index couldn't skip the messages that were seen
    select *, coalesce((
      select seen_at from seen_chats seen
      where seen.client_email = own.client_email and reader_email = caller_email()), '-infinity') as seen_at
    from private.own_threads() own
  )
  select coalesce(jsonb_object_agg(client_email, jsonb_build_object('count', number, 'since', since))
                  filter (where number > 0), '{}')
  from thread cross join lateral (
    select count(*) as number, min(created_at) as since from messages m
    where m.coach_email = thread.coach_email and m.client_email = thread.client_email
      and sender_email = m.client_email and created_at > seen_at
  ) written
$$;
grant execute on function unread_messages() to signed_in;

create table if not exists group_messages (
  id           bigint generated always as identity primary key,
  coach_email  text not null,                          -- the coach whose group it is
  sender_email text not null,
  sender_name  text,                                   -- set by a trigger; "טבלת השיאים": the records board
  content      text,
  file_url     text,
  file_name    text,
  created_at   timestamptz not null default now(),
  entry        uuid,
  log_id       bigint                                  -- the workout in which the announced record was lifted
);
create index if not exists idx_group_messages on group_messages (coach_email, created_at desc);
create unique index if not exists idx_group_messages_once on group_messages (sender_email, entry);
create index if not exists idx_group_messages_log on group_messages (log_id) where log_id is not null;
call private.people_write('group_messages', a_day => 1000);

/* Deletes what a deleted workout told the team, the coach and the trainee's journal about its records. */
create or replace function private.take_back_records() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from group_messages where log_id = old.id and sender_email = old.client_email;
  delete from coach_notifications
  where client_email = old.client_email and data ->> 'log_id' = old.id::text;
  delete from exercise_notes where client_email = old.client_email and kind = 'pr' and started_at = old.started_at;
  return null;
end $$;

create or replace trigger trg_take_back_records after delete on workout_logs
  for each row execute function private.take_back_records();

create policy grp_sel on group_messages for select to signed_in using (
  coach_email = (select as_coach()) or coach_email = (select my_coach()) or (select is_admin()));

create policy grp_ins on group_messages for insert to signed_in with check (
  sender_email = (select caller_email())
  and (coach_email = (select as_coach()) or coach_email = (select my_coach())));

create policy dep_sel_group_messages on group_messages for select to signed_in using (
  coach_email in (select my_seniors()));

create policy dep_ins_group_messages on group_messages for insert to signed_in with check (
  sender_email = (select caller_email())
  and coach_email in (select my_seniors()));

/* Returns the name under which the caller writes to a coach's trainees. It is read from the caller's own row, so that
   nobody can write under another name. */
create or replace function private.name_among(p_coach text) returns text
language sql stable security definer set search_path = public, pg_temp as $$
  select case when caller_email() = p_coach or p_coach in (select my_seniors())
    then coalesce((select nullif(btrim(name), '') from coaches where email = caller_email()), 'מאמן')
    else coalesce((select nullif(btrim(name), '') from clients where email = caller_email()),
                  split_part(caller_email(), '@', 1))
  end
$$;

/* Returns whether the shared libraries, the coach's own or the trainee's plan have an exercise of this name. Trainees can
   log any text as an exercise. */
create or replace function private.is_known_exercise(p_name text, trainee clients) returns boolean
language sql stable as $$
  select exists (select from exercises where name = p_name)
    or exists (select from custom_exercises where name = p_name)
    or exists (select from coach_exercises where (coach_email, name) = (trainee.coach_email, p_name))
    or exists (select from training_plans
               where client_email = trainee.email
                 and jsonb_path_exists(plan, '$.**.exercises[*].name ? (@ == $name)', jsonb_build_object('name', p_name)))
$$;

/* Returns whether a group message is the app's own announcement of a record that the caller really lifted, with
   nothing added. Trainees choose their own names, so a name that could hold a message, a link or a phone number doesn't
   count. People without a name are shown by their address, which may have any digits. */
create or replace function private.is_record(message group_messages) returns boolean
language sql stable as $$
  select message.file_url is null and exists (
    select from clients c
    cross join regexp_match(message.content,
      '^🏆 @([^\n:/@]{1,40}) (?:פתח שיא נבחרת חדש|חיזק את שיאו|הוא האלוף החדש) ב([^\n]+)!\n'
      '(?:שבר את השיא הקודם שהחזיק @([^\n:/@]{1,40})\n)?'
      '([0-9.,+/ -]{1,12}) ק"ג × (?:חזרה אחת|[0-9.,+/ -]{1,12} חזרות) • 1RM: [0-9.]+ ק"ג 💪$') as told (words)
    join best_sets on client_email = c.email and exercise_name = words[2] and weight = words[4]
    left join clients mate
      on mate.email in (select private.my_team()) and private.shown_name(mate.name, mate.email) = words[3]
    where c.email = caller_email() and words[1] = private.shown_name(c.name, c.email)
      and (words[3] is null or mate.email is not null)
      and concat_ws(E'\n', c.name, mate.name) !~ '([0-9][^0-9\n]*){7}'
      and private.is_known_exercise(words[2], c))
$$;

/* Sets the sender's name. Only the coach, and announcements of real records, may use the name of the records board.
   Everybody else gets their own name. */
create or replace function private.sign_group_message() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if new.sender_name is distinct from 'טבלת השיאים' or caller_email() <> new.coach_email and not private.is_record(new) then
    new.sender_name := private.name_among(new.coach_email);
    -- Trainees choose their own names, and could take the board's. Only letters make it another name: there are too many
    -- spaces, signs and invisible characters to list.
    if caller_email() <> new.coach_email
       and regexp_replace(new.sender_name, '[^A-Za-z\u05d0-\u05ea]', '', 'g') in ('טבלתהשיאים', 'SYSTEM') then
      new.sender_name := split_part(caller_email(), '@', 1);
    end if;
  end if;
  return new;
end $$;

create or replace trigger trg_sign_group_message before insert on group_messages
  for each row when (current_user = 'signed_in') execute function private.sign_group_message();

-- Notifies open pages of new messages.
create or replace trigger trg_messages_announce after insert on messages
  for each row execute function private.announce_insert();

create or replace trigger trg_group_messages_announce after insert on group_messages
  for each row execute function private.announce_insert();
