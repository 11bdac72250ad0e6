-- An address gets a row: as a trainee, or as a coach. It may have had one before, and others may hold what belongs to
-- whoever reads its mail. So here is settled what that row finds, and whose keys end (identity.sql). Rows that the server
-- or an operator writes end nobody's.

/* Somebody trains with another coach from now on. Whoever has a panel keeps their keys: they begin by their first visit. */
create or replace function private.end_keys_of_trainee(p_trainee text, p_last text, p_next text) returns void
language plpgsql as $$
begin
  if current_setting('role') = 'signed_in' and not private.has_panel(p_trainee) then
    -- The password that a coach has set works on when he takes his own trainee back.
    perform identity.end_keys(p_trainee, case when p_last = p_next then 'moved' else 'unproved' end);
  end if;
end $$;

grant execute on function storage.folder_of(text), storage.address_number(text) to signed_in, server; -- for the indexes
create index if not exists idx_clients_folder on clients (storage.folder_of(email));
create index if not exists idx_coaches_folder on coaches (storage.folder_of(email));
do $$ begin
  if private.first_time('folders count the first half of a paired letter') then
    reindex index idx_clients_folder;
    reindex index idx_coaches_folder;
  end if;
end $$;

/* Does the folder of this address belong to somebody else? Two addresses may differ only in signs that its name
   leaves out. */
create or replace function private.is_folder_taken(p_email text, p_old text default null) returns boolean
language plpgsql as $$
begin
  perform pg_advisory_xact_lock(hashtextextended('folders', 0)); -- of two at once, one is the later
  return exists (
    select from clients where storage.folder_of(email) = storage.folder_of(p_email) and email <> p_email and email is distinct from p_old
    union all
    select from coaches where storage.folder_of(email) = storage.folder_of(p_email) and email <> p_email and email is distinct from p_old);
end $$;

/* Addresses are stored as sign-in reads them, and no two people share a folder. */
create or replace function private.clean_address() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.email := private.plain_address(new.email);
  if not private.is_address(new.email) then raise exception 'כתובת מייל לא תקינה'; end if;
  if tg_op = 'INSERT' and private.is_folder_taken(new.email) then
    -- Perhaps by somebody who only asked to be let in.
    delete from clients c where storage.folder_of(email) = storage.folder_of(new.email) and private.is_open_request(c);
    if private.is_folder_taken(new.email) then raise exception 'הכתובת דומה מדי לכתובת אחרת במערכת'; end if;
  end if;
  return new;
end $$;

drop trigger if exists trg_clean_address on clients;
create trigger trg_clean_address before insert or update of email on clients
  for each row execute function private.clean_address();
drop trigger if exists trg_clean_address on coaches;
create trigger trg_clean_address before insert or update of email on coaches
  for each row execute function private.clean_address();

/* A coach adds a trainee. What an earlier coach's trainee left behind opens again to that coach alone: before anybody
   else, his health declarations and photos go. He keeps what he logged. */
create or replace function private.receive_trainee() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  his_last text;
begin
  if private.is_open_request(new) then return new; end if; -- anybody may ask, with any address
  delete from clients c where email = new.email and private.is_open_request(c);
  if exists (select from clients where email = new.email) then return new; end if; -- somebody's already: it is refused

  select coach_email into his_last from private.former_coaches where client_email = new.email
  order by left_at desc limit 1;
  if found and his_last is distinct from new.coach_email then
    delete from signed_documents where client_email = new.email;
    delete from body_photos where client_email = new.email;
    delete from storage.files where bucket = 'body-photos' and starts_with(path, new.email || '/');
    delete from peak_week_plans where client_email = new.email;
    with ended as (delete from cycles where client_email = new.email returning *)
    insert into cycle_history (client_email, coach_email, status, goal, details, start_date, compounds)
    select client_email, coach_email, status, goal, details, start_date, compounds from ended;
  end if;
  delete from private.former_coaches where client_email = new.email and coach_email = new.coach_email;

  -- Somebody may have named him a deputy before he came. Nobody has signed in under his address yet, so he is asked now.
  if current_setting('role') = 'signed_in' and not exists (select from identity.accounts where email = new.email) then
    update coach_deputies set agreed_at = null where deputy_email = new.email and senior_email <> new.coach_email;
    if found then
      delete from coaches where email = new.email and role = 'regular'
        and not exists (select from studio_coaches where coach_email = new.email);
    end if;
  end if;
  perform private.end_keys_of_trainee(new.email, his_last, new.coach_email);
  new.is_asked := new.last_seen is null and new.coach_email is distinct from new.email and private.has_panel(new.email);
  return new;
end $$;

drop trigger if exists trg_receive_trainee on clients;
create trigger trg_receive_trainee before insert on clients
  for each row execute function private.receive_trainee();

create or replace function private.remember_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if old.coach_email <> '' and not private.is_open_request(old) then
    insert into private.former_coaches values (old.email, old.coach_email)
    on conflict (client_email, coach_email) do update set left_at = now();
  end if;
  return null;
end $$;

drop trigger if exists trg_remember_coach on clients;
create trigger trg_remember_coach after delete on clients
  for each row execute function private.remember_coach();

/* The owner gives a trainee to another coach, or takes him from one. It leaves the same trace as if he had been removed,
   and ends what they had ahead; but he goes on, with his photos and declarations. With a coach he is no self-serve
   trainee any more, nor does he wait to become one. */
create or replace function private.change_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if old.coach_email <> '' and not private.is_open_request(old) then
    insert into private.former_coaches values (old.email, old.coach_email)
    on conflict (client_email, coach_email) do update set left_at = now();
  end if;
  delete from private.former_coaches where client_email = old.email and coach_email = new.coach_email;
  perform private.cancel_meetings_ahead(old.email);
  if new.coach_email <> '' then
    perform private.end_keys_of_trainee(old.email, old.coach_email, new.coach_email);
    -- These two are written on: what the last coach wrote he could still delete.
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

drop trigger if exists trg_change_coach on clients;
create trigger trg_change_coach before update of coach_email on clients
  -- A coach's new address is no other coach: people themselves change the row when somebody moves.
  for each row when (current_user = 'signed_in' and old.coach_email is distinct from new.coach_email)
  execute function private.change_coach();

do $$ begin
  if private.first_time('running cycles and peak weeks belong to the present coach') then
    update cycles set coach_email = c.coach_email from clients c
    where c.email = client_email and c.coach_email <> '' and cycles.coach_email <> c.coach_email;
    update peak_week_plans p set coach_email = c.coach_email from clients c
    where c.email = client_email and c.coach_email <> '' and p.coach_email is distinct from c.coach_email;
  end if;
end $$;

/* Somebody with a panel begins to train by their first visit to the trainee's app. A senior whose deputy they are may have
   set their password, so only a device that came in by their mail counts. */
create or replace function private.begin_training() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if identity.is_caller_proved() then
    new.is_asked := false;
    perform identity.end_keys(new.email);
  else
    new.last_seen := null;
  end if;
  return new;
end $$;

drop trigger if exists trg_begin_training on clients;
create trigger trg_begin_training before update of last_seen on clients
  for each row when (old.is_asked and new.last_seen is not null and current_setting('role') = 'signed_in')
  execute function private.begin_training();

do $$ begin
  if private.first_time('coaches who had only been written down as trainees are asked') then
    update clients c set is_asked = true from coaches
    where coaches.email = c.email and c.last_seen is null and c.coach_email is distinct from c.email;
  end if;
end $$;

/* Somebody becomes a coach, and reaches other people's trainees. The owner's own keys were never in other hands. */
create or replace function private.receive_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if not private.is_owner(new.email) then perform identity.end_keys(new.email); end if;
  return null;
end $$;

drop trigger if exists trg_receive_coach on coaches;
create trigger trg_receive_coach after insert on coaches
  for each row when (current_setting('role') = 'signed_in') execute function private.receive_coach();

/* A deputy or a studio's coach gets trainees of his own. Whom he worked for may have set his password. */
create or replace function private.end_keys_of_promoted() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform identity.end_keys(new.email, case when
    exists (select from coach_deputies where deputy_email = new.email)
    or exists (select from studio_coaches where coach_email = new.email) then 'unproved' else 'moved' end);
  return null;
end $$;

drop trigger if exists trg_end_keys_of_promoted on coaches;
create trigger trg_end_keys_of_promoted after update of role on coaches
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
  end if;
  if tg_op = 'INSERT' or new.studio_owner_email is distinct from old.studio_owner_email then
    perform private.must_be_proved(new.studio_owner_email);
  end if;
  return new;
end $$;

create or replace trigger trg_check_receiving_coach before insert or update of coach_email, studio_owner_email on clients
  for each row when (current_user = 'signed_in' and is_admin()) execute function private.check_receiving_coach();

/* A senior shows a trainee to a deputy. */
create or replace function private.check_receiving_deputy() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin perform private.must_be_proved(new.deputy_email); return new; end $$;

create or replace trigger trg_check_receiving_deputy before insert on client_deputies
  for each row when (current_setting('role') = 'signed_in') execute function private.check_receiving_deputy();

/* The owner gives a senior coach more rights. Whoever had none before loses the moved keys instead (above). */
create or replace function private.check_promoted_coach() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin perform private.must_be_proved(new.email); return new; end $$;

create or replace trigger trg_check_promoted_coach before update of role, is_presenter on coaches
  for each row when (current_setting('role') = 'signed_in'
    and (new.role in ('studio_owner', 'admin') and old.role in ('senior', 'studio_owner', 'admin') and new.role <> old.role
      or new.is_presenter and not old.is_presenter))
  execute function private.check_promoted_coach();

/* Somebody has come in by his address's mail. What others may hold of his account ends, but for the password that his
   present coach has set. */
create or replace function private.receive_owner(p_email text) returns void
language plpgsql as $$
begin
  perform identity.end_keys(p_email, case when exists (select from clients c where email = p_email and private.trains(c))
    and not private.has_panel(p_email) then 'moved' else 'unproved' end);
end $$;

do $$ begin
  if private.first_time('devices that had moved to an address before its owner came are signed out') then
    perform identity.end_keys(a.email, 'moved')
    from identity.accounts a
    where (a.proved_email <> a.email or exists (select from identity.sessions where account_id = a.id and proved_email <> a.email))
      and exists (select from identity.sessions where account_id = a.id and proved_email = a.email)
      and not private.has_panel(a.email);
  end if;
end $$;

-- Trainees who were removed before this was kept: their threads, declarations and photos tell whose they were.
do $$ begin
  if private.first_time('coaches of removed trainees are known') then
    insert into private.former_coaches (client_email, coach_email, left_at)
    select client_email, coach_email, max(at)
    from (select client_email, coach_email, created_at as at from messages
          union all select client_email, coach_email, signed_at from signed_documents
          union all select client_email, coach_email, uploaded_at from body_photos) left_behind
    where coach_email <> '' and client_email not in (select email from clients)
    group by client_email, coach_email
    on conflict do nothing;
  end if;
end $$;
