-- What happens when somebody's address is written into a coach's list. The address may have a past here: another coach, or
-- a coach panel of its own. Then the coach only asks, and gets nothing until that person has said yes in the app. Everybody
-- else is a trainee at once.

grant execute on function storage.folder_of(text), storage.address_number(text) to signed_in, server; -- for the indexes
create index if not exists idx_clients_folder on clients (storage.folder_of(email));
create index if not exists idx_coaches_folder on coaches (storage.folder_of(email));

-- A row of this table is locked while an address with its folder is added. Advisory locks would fill the memory for locks if
-- a request adds thousands of people.
create table if not exists private.folder_locks (folder int primary key);

/* Returns whether the address would share a file folder with somebody else's. Folder names leave out some characters, so two
   addresses can get the same one. Requests for the self-serve track don't count, because anybody can send one with any
   address. */
create or replace function private.is_folder_taken(p_email text, p_old text default null) returns boolean
language plpgsql as $$
declare
  wanted constant text := storage.folder_of(p_email);
begin
  insert into private.folder_locks values (hashtext(wanted)) -- or two simultaneous inserts could both pass
  on conflict (folder) do update set folder = excluded.folder;
  return exists (
    select from clients c
    where storage.folder_of(email) = wanted and email <> p_email and email is distinct from p_old
      and not private.is_open_request(c)
    union all
    select from coaches where storage.folder_of(email) = wanted and email <> p_email and email is distinct from p_old);
end $$;

/* Returns whether only its owner and the platform's owner may give this address a role here. That is so for the coach who
   gets the public site's leads, until they sign up. Otherwise a senior coach could make the address their deputy's, set its
   password, and read the leads. */
create or replace function private.is_reserved(p_email text, p_by text) returns boolean
language sql stable as $$
  select p_by is distinct from p_email and not private.is_owner(p_by)
    and exists (select from private.settings where brand_coach = p_email)
    and not exists (select from coaches where email = p_email)
$$;

create or replace function private.must_be_free(p_email text) returns void
language plpgsql as $$
begin
  if current_setting('role') = 'signed_in' and private.is_reserved(p_email, caller_email()) then
    raise exception 'הכתובת הזו שמורה למאמן של האתר. רק הוא או מנהל המערכת יכולים לצרף אותה';
  end if;
end $$;

/* Brings an address into the form that sign-in uses. */
create or replace procedure private.clean_address(inout p_email text)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  p_email := private.plain_address(p_email);
  if not private.is_address(p_email) then raise exception 'כתובת מייל לא תקינה'; end if;
  perform private.must_be_free(p_email);
end $$;

/* Makes room for a new trainee or coach: refuses an address whose file folder is taken, drops requests that would share the
   folder, and no longer leads messages from here to somebody who had the address before. */
create or replace procedure private.take_address(p_email text)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if private.is_folder_taken(p_email) then
    raise exception 'הכתובת דומה מדי לכתובת אחרת במערכת. אפשר לרשום כתובת מייל אחרת';
  end if;
  delete from clients c
  where storage.folder_of(email) = storage.folder_of(p_email) and email <> p_email and private.is_open_request(c);
  delete from private.moves where was = p_email;
end $$;

/* Prepares an address's old records for a coach with whom the person now trains. The running cycle of an earlier coach
   moves to the history, because it lists drugs: only the trainee and that coach read it there. The peak week passes on.
   Returns since when declarations and photos are open to the coach (`agreed_at`): from now on, or, if the trainee was with
   this coach before or with nobody, since then, but not from their time with another coach. */
create or replace function private.begin_with(p_client text, p_coach text) returns timestamptz
language plpgsql as $$
declare
  since timestamptz;
begin
  with ended as (delete from cycles where client_email = p_client and coach_email is distinct from p_coach returning *)
  insert into cycle_history (client_email, coach_email, status, goal, details, start_date, compounds)
  select client_email, coach_email, status, goal, details, start_date, compounds from ended;
  update peak_week_plans set coach_email = p_coach where client_email = p_client;
  delete from private.former_coaches where client_email = p_client and coach_email = p_coach returning agreed_at into since;
  return case when since is null and exists (select from private.former_coaches where client_email = p_client) then now()
    else greatest(since, '2000-01-01', (
      select max(left_at) from private.former_coaches where client_email = p_client and agreed_at is not null)) end;
end $$;

/* Decides whether a new row makes somebody a trainee or only asks them. The platform's owner asks nobody. */
create or replace procedure private.receive_trainee(inout new clients)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if private.is_open_request(new) then
    -- Anybody can apply with any address. So only a request of the signed-in person themselves ends a coach's question.
    delete from clients where email = new.email and email = caller_email() and is_asked and agreed_at is null;
    return;
  end if;
  call private.take_address(new.email);
  delete from clients c where email = new.email and (private.is_open_request(c)
    or new.coach_email = new.email and is_asked and agreed_at is null); -- coaches can always enter themselves
  -- Already a trainee: the insert will fail. If another coach is removing them just now, this waits, because only then is
  -- their past known.
  perform from clients where email = new.email for key share;
  if found then return; end if;

  -- A senior may have made the address a deputy before anybody signed in under it. Its owner has to be asked first.
  if current_setting('role') = 'signed_in' and not private.has_share(new.email)
    and not exists (select from identity.accounts where email = new.email) then
    update coach_deputies set agreed_at = null where deputy_email = new.email and senior_email <> new.coach_email;
    if found then perform private.forget_unused_coach(new.email); end if;
  end if;
  new.is_asked := current_setting('role') = 'signed_in' and not is_admin() and new.coach_email is distinct from new.email
    and (private.has_panel(new.email) or identity.has_moved(new.email)
      or exists (select from private.former_coaches where client_email = new.email and coach_email <> new.coach_email));
  new.agreed_at := case when not new.is_asked then private.begin_with(new.email, new.coach_email) end;
end $$;

/* Makes somebody the trainee of the coach who asks them. Returns whether this coach did. */
create or replace function private.agree(p_client text, p_coach text) returns boolean
language plpgsql as $$
begin
  update clients set is_asked = false, agreed_at = least(agreed_at, private.begin_with(email, coach_email))
  where email = p_client and coach_email = p_coach and is_asked;
  return found;
end $$;

/*
 * Answers the coach who asks to train the caller. `p_coach` is the coach whom the caller saw on the screen. Returns
 *   none      this coach doesn't ask any more
 *   unproved  the caller has a coach panel or a new address, so they first have to sign in by a mailed link
 *   agreed
 *   declined  the coach's row is gone
 *   kept      the caller declined, but was this coach's trainee before. The row stays, because sessions that they paid for
 *             may depend on it, and still gives the coach nothing
 */
create or replace function answer_coach(p_coach text, p_agrees boolean) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  perform from clients where email = me and coach_email = p_coach and is_asked for update;
  if not found then return 'none'; end if;
  if not coalesce(p_agrees, false) then
    delete from clients where email = me and agreed_at is null;
    return case when found then 'declined' else 'kept' end;
  end if;
  if (private.has_panel(me) or identity.has_moved(me)) and not identity.has_own_key() then return 'unproved'; end if;
  perform private.agree(me, p_coach);
  return 'agreed';
end $$;

/* Lets the platform's owner agree for somebody who can't, because they read no mail. Returns false if this coach doesn't ask
   them any more. */
create or replace function agree_for(p_client text, p_coach text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_owner('רק מנהל המערכת');
  perform private.must_be_proved(p_coach);
  perform private.end_unproved_keys(p_client);
  return private.agree(p_client, p_coach);
end $$;

/* Returns the coach who asks to train the caller. `ends_key`: the caller's password comes from somebody else, and no
   longer opens the account once they have agreed. */
create or replace function coach_who_asks() returns table (email text, name text, phone text, ends_key boolean)
language sql stable security definer set search_path = public, pg_temp as $$
  select c.coach_email, coalesce(nullif(coaches.name, ''), c.coach_email), coaches.phone,
         coalesce((identity.session()).lender not in ('platform', c.coach_email), false)
  from clients c left join coaches on coaches.email = c.coach_email
  where c.email = caller_email() and c.is_asked
$$;
grant execute on function answer_coach(text, boolean), agree_for(text, text), coach_who_asks() to signed_in;

/* Returns since when declarations and photos are open to the caller, as {address: time}, for those trainees who had another
   coach before. With a borrowed key, the caller's own from before are closed too. */
create or replace function hidden_before() returns jsonb
language plpgsql stable parallel safe security definer set search_path = public, pg_temp as $$
declare
  me     constant text := caller_email();
  lender constant text := (identity.session()).lender;
begin
  return (
    select jsonb_object_agg(email, since) from (
      select email, agreed_at as since from clients
      where email in (select my_trainees() union all select deputy_trainees()) and email <> me
        and exists (select from private.former_coaches where client_email = email)
      union all
      select me, greatest((select agreed_at from clients where email = me),
        (select max(left_at) from private.former_coaches
         where client_email = me and coach_email <> lender and agreed_at is not null))
      where lender is not null) closed);
end $$;
grant execute on function hidden_before() to signed_in;

create policy past_is_hidden on signed_documents as restrictive for select to signed_in using (
  coalesce(signed_at >= ((select hidden_before()) ->> client_email)::timestamptz, true));
create policy past_is_hidden on body_photos as restrictive for select to signed_in using (
  coalesce(uploaded_at >= ((select hidden_before()) ->> client_email)::timestamptz, true));
create policy past_is_hidden on storage.files as restrictive for select to signed_in using (
  bucket <> 'body-photos'
  or coalesce(created_at >= ((select hidden_before()) ->> split_part(path, '/', 1))::timestamptz, true));

/* Returns the caller's earlier coaches if they signed in with a borrowed key: whoever lent it may know the password, and
   must not read what the caller shared with others. */
create or replace function closed_coaches() returns setof text
language plpgsql stable parallel safe security definer set search_path = public, pg_temp rows 5 as $$
declare
  lender constant text := (identity.session()).lender;
begin
  return query select coach_email from private.former_coaches where client_email = caller_email() and coach_email <> lender;
end $$;
grant execute on function closed_coaches() to signed_in;

/*
 * Hides rows of these coaches in every table that names a trainee and a coach or studio. All rows of the studio where the
 * caller trains stay open, whoever teaches there, and what the caller owes its owner and has paid there, also from the time when
 * that was the coach. So do meetings that an earlier coach set as a deputy of the present one. Only tables that the next coach
 * reads too are open: add a new one here if its rules let the trainee's present coach read what an earlier one wrote. The
 * server calls this after the last file, so that later files' tables are covered too.
 */
create or replace procedure private.close_earlier_coaches()
language plpgsql as $$
declare
  open constant text[] := '{
    body_measurements, body_photos, checkins, cycles, peak_week_plans, progress_entries, signed_documents}';
  t record;
begin
  for t in
    select attrelid::regclass as place,
      string_agg(format('coalesce(%I not in (select closed_coaches()), true)', attname), ' and ' order by attname)
        || case when bool_or(attname = 'owner_email') then ' or owner_email = (select my_studio())' else '' end
        || case when attrelid = 'coach_meetings'::regclass
          then ' or created_at > private.left_at(client_email, coach_email)' else '' end
        || case when attrelid = any ('{client_debt_transactions, client_payments, receipts}'::regclass[])
          then ' or coach_email = (select my_studio())' else '' end as closed
    from pg_attribute join pg_class on pg_class.oid = attrelid and relkind = 'r'
    where relnamespace = 'public'::regnamespace and attname in ('coach_email', 'senior_email', 'owner_email')
      and exists (select from pg_attribute trainee where trainee.attrelid = pg_class.oid and attname = 'client_email')
    group by attrelid
  loop
    execute format('drop policy if exists earlier_coaches on %s', t.place);
    continue when t.place::text = any (open);
    execute format('create policy earlier_coaches on %s as restrictive for select to signed_in
      using (client_email is distinct from (select caller_email()) or %s)', t.place, t.closed);
  end loop;
end $$;

/* Remembers whose trainee a removed person was. What they logged and signed stays under their address, so nobody else may
   change to it. Nothing is remembered of a coach who only asked. */
create or replace procedure private.remember_coach(old clients)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.leave_coach(old, old.coach_email);
  insert into private.former_coaches (client_email, coach_email)
  select old.email, old.email
  where old.agreed_at is not null and not exists (select from private.former_coaches where client_email = old.email);
end $$;

/* Runs when the owner gives a trainee to another coach, or to none. The trainee isn't asked. The earlier coach is remembered
   as if they had removed the trainee, and their coming meetings are cancelled. The trainee's photos and declarations stay. A
   trainee with a coach is no longer a self-serve trainee or applicant. */
create or replace procedure private.change_coach(old clients, inout new clients)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.leave_coach(old, old.coach_email);
  call private.cancel_meetings_ahead(old);
  new.has_own_dates := exists ( -- back at the coach who gave them
    select from client_payments where (client_email, coach_email, period) = (old.email, new.coach_email, old.periods));
  if new.coach_email <> '' then
    delete from private.former_coaches where client_email = old.email and coach_email = new.coach_email;
    -- Each trainee has only one of these, and the earlier coach could still delete what bears the coach's address.
    update cycles set coach_email = new.coach_email where client_email = old.email;
    update peak_week_plans set coach_email = new.coach_email where client_email = old.email;
  end if;
  if new.coach_email <> '' or old.is_asked then
    new.is_asked := false;
    new.agreed_at := coalesce(old.agreed_at, now());
  end if;
  if new.coach_email <> '' and not private.is_owner(new.coach_email) then
    new.freelancer_status := null;
    new.pending_since := null;
    -- The track was paid to somebody else.
    if new.client_type = 'freelancer' then
      new.plan_type := nullif(new.plan_type, old.plan_type);
      new.auto_renew := new.auto_renew and not old.auto_renew;
    end if;
    -- A new coach gives a period, also to somebody who only held the punch card of their studio.
    if new.client_type = 'freelancer'
      or new.client_type = 'studio' and new.coach_email is distinct from new.studio_owner_email then
      new.client_type := case when new.studio_owner_email is null then 'coaching' else 'both' end;
    end if;
  end if;
end $$;

/* Asks people who get a coach panel whether they want the coach who had added them before, unless they have already opened
   the trainee's app. */
create or replace procedure private.ask_new_coach(new coaches)
language sql security definer set search_path = public, pg_temp as $$
  update clients c set is_asked = true
  where email = new.email and last_seen is null and nullif(coach_email, '') <> email and not private.is_open_request(c)
$$;

-- People who change their own address stay signed in, and could have taken another person's. So whatever others give to the
-- new address waits until somebody has signed in by a link mailed there.

/* Refuses to give anything to an address that its account has moved to and not proved yet. */
create or replace function private.must_be_proved(p_email text) returns void
language plpgsql stable as $$
begin
  if p_email <> caller_email() and identity.has_moved(p_email) then
    raise exception 'הכתובת % חדשה. צריך להיכנס אליה פעם אחת דרך קישור למייל, ואז אפשר לנסות שוב', p_email;
  end if;
end $$;

/* Ends all keys of a trainee who is given to a coach, if nobody has proved their address: an earlier coach may have moved an
   account of their own to it. The trainee signs in by a mailed link, or gets a new password from the next coach. */
create or replace function private.end_unproved_keys(p_trainee text) returns void
language sql as $$ select identity.end_keys(p_trainee) where identity.has_moved(p_trainee) $$;

/* The owner gives a trainee to a coach or a studio. */
create or replace procedure private.check_receiving_coach(old clients, new clients)
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  given constant text[] := array_remove(array[
    case when new.coach_email is distinct from old.coach_email then nullif(new.coach_email, '') end,
    case when new.studio_owner_email is distinct from old.studio_owner_email then new.studio_owner_email end], null);
begin
  perform private.must_be_proved(coach) from unnest(given) coach;
  if given <> '{}' then perform private.end_unproved_keys(new.email); end if;
end $$;

/* A senior shows a trainee to a deputy, or switches the deputy on again. */
create or replace function private.check_receiving_deputy() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin perform private.must_be_proved(new.deputy_email); return new; end $$;

create or replace trigger trg_check_receiving_deputy before insert on client_deputies
  for each row when (current_setting('role') = 'signed_in') execute function private.check_receiving_deputy();
create or replace trigger trg_check_returning_deputy before update of active on coach_deputies
  for each row when (current_setting('role') = 'signed_in' and new.active and not old.active)
  execute function private.check_receiving_deputy();

/* The owner gives a coach more rights. If the account was moved to its address, a senior coach has to prove it first. For
   anybody else, the owner means the person who reads the mail there, so the keys from before the move end. */
create or replace procedure private.check_promoted_coach(old coaches, new coaches)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if old.role in ('senior', 'studio_owner', 'admin') then
    if new.role in ('studio_owner', 'admin') and new.role <> old.role or new.is_presenter and not old.is_presenter then
      perform private.must_be_proved(new.email);
    end if;
  elsif identity.has_moved(new.email) then
    perform identity.end_keys(new.email);
  end if;
end $$;
