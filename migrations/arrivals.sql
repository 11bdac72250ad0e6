-- What happens when an address becomes a trainee's or a coach's. The address may have belonged to a trainee before, and other
-- people may hold keys to its account (identity.sql). The triggers below decide which old records the new coach can see, and
-- end those keys. Rows written by the server or an operator end no keys.

/* Ends the keys that others may hold of a trainee who gets another coach. Returns true if the keys still work, because the
   trainee has a panel and may be using them at work. They then end when the trainee next opens the trainee's app, and until
   then the row has to be marked `is_asked` (private.begin_training). */
create or replace function private.end_keys_of_trainee(p_trainee text, p_last text, p_next text) returns boolean
language plpgsql as $$
begin
  if current_setting('role') <> 'signed_in' then return false; end if;
  if private.has_panel(p_trainee) then
    return p_next is distinct from p_trainee and identity.has_unproved_keys(p_trainee);
  end if;
  -- When the same coach adds the trainee again, the password that the coach set keeps working.
  perform identity.end_keys(p_trainee, case when p_last = p_next then 'moved' else 'unproved' end);
  return false;
end $$;

grant execute on function storage.folder_of(text), storage.address_number(text) to signed_in, server; -- for the indexes
create index if not exists idx_clients_folder on clients (storage.folder_of(email));
create index if not exists idx_coaches_folder on coaches (storage.folder_of(email));

/* Returns whether the address would share a file folder with somebody else's. Folder names leave out some characters, so two
   addresses can get the same one. */
create or replace function private.is_folder_taken(p_email text, p_old text default null) returns boolean
language plpgsql as $$
begin
  perform pg_advisory_xact_lock(hashtextextended('folders', 0)); -- or two simultaneous inserts could both pass
  return exists (
    select from clients where storage.folder_of(email) = storage.folder_of(p_email) and email <> p_email and email is distinct from p_old
    union all
    select from coaches where storage.folder_of(email) = storage.folder_of(p_email) and email <> p_email and email is distinct from p_old);
end $$;

/* Stores addresses in the form that sign-in uses, and refuses one whose file folder is taken. */
create or replace function private.clean_address() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.email := private.plain_address(new.email);
  if not private.is_address(new.email) then raise exception 'כתובת מייל לא תקינה'; end if;
  if tg_op = 'INSERT' and private.is_folder_taken(new.email) then
    -- Applicants don't block an address, because anybody can apply with any address.
    delete from clients c where storage.folder_of(email) = storage.folder_of(new.email) and private.is_open_request(c);
    if private.is_folder_taken(new.email) then raise exception 'הכתובת דומה מדי לכתובת אחרת במערכת'; end if;
  end if;
  return new;
end $$;

create or replace trigger trg_clean_address before insert or update of email on clients
  for each row execute function private.clean_address();
create or replace trigger trg_clean_address before insert or update of email on coaches
  for each row execute function private.clean_address();

/* Prepares an address's old records when a coach adds it as a trainee. Health declarations, photos and the cycle from an
   earlier coach open again only to that coach. For another one, declarations and photos are hidden and the cycle is ended.
   What the trainee logged stays. */
create or replace function private.receive_trainee() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  last_coach text;
begin
  if private.is_open_request(new) then return new; end if; -- anybody can apply with any address, so it must change nothing
  select coach_email into last_coach from private.former_coaches where client_email = new.email
  order by left_at = '-infinity', coach_email = '-', left_at desc limit 1; -- '-': was nobody's trainee
  delete from clients c where email = new.email and (private.is_open_request(c)
    -- Coaches can always enter themselves, even if another coach has added them without their consent.
    or new.coach_email = new.email and is_asked and last_seen is null and client_type is distinct from 'freelancer');
  if exists (select from clients where email = new.email) then return new; end if; -- already a trainee: the insert will fail

  if last_coach is distinct from new.coach_email and last_coach is not null then
    new.has_past := new.coach_email is distinct from new.email; -- coaches who enter themselves keep their own
    -- The peak week passes on to the new coach. The cycle doesn't, because it lists drugs: any coach can add an address,
    -- and its owner hasn't agreed to this one. It moves to the history, which only the trainee and the earlier coach read.
    update peak_week_plans set coach_email = null where client_email = new.email; -- only the trainee's present coach reads it
    with ended as (delete from cycles where client_email = new.email returning *)
    insert into cycle_history (client_email, coach_email, status, goal, details, start_date, compounds)
    select client_email, coach_email, status, goal, details, start_date, compounds from ended;
  end if;
  delete from private.former_coaches where client_email = new.email and coach_email = new.coach_email;

  -- A senior may have made the address a deputy before anybody signed in under it. Its owner has to be asked first.
  if current_setting('role') = 'signed_in' and not exists (select from identity.accounts where email = new.email) then
    update coach_deputies set agreed_at = null where deputy_email = new.email and senior_email <> new.coach_email;
    if found then
      delete from coaches where email = new.email and role = 'regular'
        and not exists (select from studio_coaches where coach_email = new.email);
    end if;
  end if;
  perform private.end_keys_of_trainee(new.email, last_coach, new.coach_email);
  new.is_asked := new.last_seen is null and new.coach_email is distinct from new.email and private.has_panel(new.email);
  return new;
end $$;

create or replace trigger trg_receive_trainee before insert on clients
  for each row execute function private.receive_trainee();

/* Returns since when each trainee of the caller has been with a new coach, as {address: time}. Contains only those who
   haven't opened the app since, the caller among them. */
create or replace function hidden_before() returns jsonb
language plpgsql stable parallel safe security definer set search_path = public, pg_temp as $$
begin
  return (select jsonb_object_agg(email, created_at) from clients
          where has_past and (email = caller_email() or coach_email = as_coach() or email in (select deputy_trainees())));
end $$;
grant execute on function hidden_before() to signed_in;

drop policy if exists past_is_hidden on signed_documents;
create policy past_is_hidden on signed_documents as restrictive for select to signed_in using (
  coalesce(signed_at >= ((select hidden_before()) ->> client_email)::timestamptz, true));
drop policy if exists past_is_hidden on body_photos;
create policy past_is_hidden on body_photos as restrictive for select to signed_in using (
  coalesce(uploaded_at >= ((select hidden_before()) ->> client_email)::timestamptz, true));
drop policy if exists past_is_hidden on storage.files;
create policy past_is_hidden on storage.files as restrictive for select to signed_in using (
  bucket <> 'body-photos' or coalesce(created_at >= ((select hidden_before()) ->> split_part(path, '/', 1))::timestamptz, true));

/* Deletes the declarations and photos from the time with an earlier coach when the trainee first opens the app. */
create or replace function private.leave_past() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from signed_documents where client_email = new.email and signed_at < new.created_at;
  delete from body_photos where client_email = new.email and uploaded_at < new.created_at;
  delete from storage.files
  where bucket = 'body-photos' and starts_with(path, new.email || '/') and created_at < new.created_at;
  new.has_past := false;
  return new;
end $$;

-- Its name puts it behind the triggers that may refuse the visit.
create or replace trigger trg_leave_past before update of last_seen on clients
  for each row when (old.has_past and new.last_seen is not null) execute function private.leave_past();

/* Returns when the trainee in this row left their coach. A coach whose trainee never opened the app counts as the earliest:
   the declarations and photos belong to the time with the coach before. */
create or replace function private.left_at(c clients) returns timestamptz
language sql stable as $$ select case when c.has_past then '-infinity' else now() end $$;

/* Remembers whose trainee a removed person was. What they logged and signed stays under their address, so nobody else may
   change to it. */
create or replace function private.remember_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if not private.is_open_request(old) then
    insert into private.former_coaches
    values (old.email, coalesce(nullif(old.coach_email, ''), old.studio_owner_email, '-'), private.left_at(old)) -- '-': nobody's
    on conflict (client_email, coach_email) do update set left_at = excluded.left_at;
  end if;
  if old.has_past then -- the coach's own photos, or the earlier coach would get them
    delete from body_photos where client_email = old.email and uploaded_at >= old.created_at;
    delete from storage.files
    where bucket = 'body-photos' and starts_with(path, old.email || '/') and created_at >= old.created_at;
  end if;
  return null;
end $$;

create or replace trigger trg_remember_coach after delete on clients
  for each row execute function private.remember_coach();

/* Runs when the owner gives a trainee to another coach, or to none. The earlier coach is remembered as if they had removed
   the trainee, and their coming meetings are cancelled. The trainee's photos and declarations stay. A trainee with a coach is
   no longer a self-serve trainee or applicant. */
create or replace function private.change_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if old.coach_email <> '' and not private.is_open_request(old) then
    insert into private.former_coaches values (old.email, old.coach_email, private.left_at(old))
    on conflict (client_email, coach_email) do update set left_at = excluded.left_at;
  end if;
  delete from private.former_coaches where client_email = old.email and coach_email = new.coach_email;
  perform private.cancel_meetings_ahead(old.email);
  if new.coach_email <> '' then
    new.is_asked := private.end_keys_of_trainee(old.email, old.coach_email, new.coach_email) or new.is_asked;
    -- Each trainee has only one of these, and the earlier coach could still delete what bears the coach's address.
    update cycles set coach_email = new.coach_email where client_email = old.email;
    update peak_week_plans set coach_email = new.coach_email where client_email = old.email;
  end if;
  if new.coach_email <> '' and not private.is_owner(new.coach_email) then
    new.freelancer_status := null;
    new.pending_since := null;
    if new.client_type = 'freelancer' then
      new.client_type := case when new.studio_owner_email is null then 'coaching' else 'both' end;
    end if;
  end if;
  return new;
end $$;

create or replace trigger trg_change_coach before update of coach_email on clients
  -- Not when a coach's address changes: then a procedure updates the row, under its owner's role.
  for each row when (current_user = 'signed_in' and old.coach_email is distinct from new.coach_email)
  execute function private.change_coach();

/* Makes a person with a panel their coach's trainee when they open the trainee's app. Only a device that signed in by a
   mailed link counts: a senior may have set their password as their deputy. */
create or replace function private.begin_training() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if identity.is_caller_proved() then
    new.is_asked := false;
    perform identity.end_keys(new.email);
  else
    new.last_seen := old.last_seen;
  end if;
  return new;
end $$;

create or replace trigger trg_begin_training before update of last_seen on clients
  for each row when (old.is_asked and new.last_seen is not null and current_setting('role') = 'signed_in')
  execute function private.begin_training();

/* Ends the unproved keys of a new coach, because coaches reach other people's data. The platform owner keeps theirs: nobody
   else could set them. Another coach may have added the address before. If the new coach has never opened the trainee's
   app, they count as asked only, as if they had been added now. */
create or replace function private.receive_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if not private.is_owner(new.email) then perform identity.end_keys(new.email); end if;
  update clients c set is_asked = true
  where email = new.email and last_seen is null and coach_email is distinct from email and not private.is_open_request(c);
  return null;
end $$;

create or replace trigger trg_receive_coach after insert on coaches
  for each row when (current_setting('role') = 'signed_in') execute function private.receive_coach();

/* Ends keys when a coach gets a role with trainees of their own. Somebody who could only read may still have a password from
   a senior or a studio, even one that they have left. */
create or replace function private.end_keys_of_promoted() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform identity.end_keys(new.email, case old.role when 'pending' then 'moved' else 'unproved' end);
  return null;
end $$;

create or replace trigger trg_end_keys_of_promoted after update of role on coaches
  for each row when (current_setting('role') = 'signed_in'
    and new.role in ('senior', 'studio_owner', 'admin') and coalesce(old.role, 'regular') in ('pending', 'regular'))
  execute function private.end_keys_of_promoted();

-- A coach who changes their own address stays signed in, and could have taken another person's. So whatever others give to
-- the new address waits until the coach has signed in by a link mailed there.

/* Refuses to give anything to an address that its coach has moved to and not proved yet. */
create or replace function private.must_be_proved(p_email text) returns void
language plpgsql stable as $$
begin
  if p_email <> caller_email() and identity.has_moved_keys(p_email) then
    raise exception 'הכתובת % חדשה. המאמן צריך להיכנס פעם אחת דרך קישור למייל, ואז אפשר לנסות שוב', p_email;
  end if;
end $$;

/* The owner gives a trainee to a coach or a studio. */
create or replace function private.check_receiving_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if tg_op = 'INSERT' or new.coach_email is distinct from old.coach_email then
    perform private.must_be_proved(new.coach_email);
    -- A studio or senior may have set the password of a coach who had no trainees until now.
    if exists (select from coaches where email = new.coach_email and email <> caller_email() and role = 'regular') then
      perform identity.end_keys(new.coach_email);
    end if;
  end if;
  if tg_op = 'INSERT' or new.studio_owner_email is distinct from old.studio_owner_email then
    perform private.must_be_proved(new.studio_owner_email);
  end if;
  return new;
end $$;

create or replace trigger trg_check_receiving_coach before insert or update of coach_email, studio_owner_email on clients
  for each row when (current_user = 'signed_in' and is_admin()) execute function private.check_receiving_coach();

/* A senior shows a trainee to a deputy, or switches the deputy on again. */
create or replace function private.check_receiving_deputy() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin perform private.must_be_proved(new.deputy_email); return new; end $$;

create or replace trigger trg_check_receiving_deputy before insert on client_deputies
  for each row when (current_setting('role') = 'signed_in') execute function private.check_receiving_deputy();
create or replace trigger trg_check_returning_deputy before update of active on coach_deputies
  for each row when (current_setting('role') = 'signed_in' and new.active and not old.active)
  execute function private.check_receiving_deputy();

/* The owner gives a senior coach more rights. Whoever had none before loses the moved keys instead (above). */
create or replace function private.check_promoted_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin perform private.must_be_proved(new.email); return new; end $$;

create or replace trigger trg_check_promoted_coach before update of role, is_presenter on coaches
  for each row when (current_setting('role') = 'signed_in'
    and (new.role in ('studio_owner', 'admin') and old.role in ('senior', 'studio_owner', 'admin') and new.role <> old.role
      or new.is_presenter and not old.is_presenter))
  execute function private.check_promoted_coach();

/* Ends the other keys of an account when its address's owner signs in by a mailed link. A password that the trainee's present
   coach set keeps working. */
create or replace function private.receive_owner(p_email text) returns void
language plpgsql as $$
begin
  perform identity.end_keys(p_email, case when exists (select from clients c where email = p_email and private.trains(c))
    and not private.has_panel(p_email) then 'moved' else 'unproved' end);
end $$;
