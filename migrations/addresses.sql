-- Changing a person's address. Rows name people by address, so a new one has to reach every row with the old one, the
-- files in folders named after it, and the links to them. All of this moves in one transaction, with the sign-in account.

-- The columns that hold addresses: those called `email` or `…_email`, and a few with other names. A column `…_url` in
-- the same table may hold a link into the person's folder.
create or replace view private.address_columns as
select attrelid::regclass as place, attname as name, attname ~ 'url$' as is_link
from pg_attribute
join pg_class on pg_class.oid = attrelid and relkind = 'r'
where relnamespace in ('public'::regnamespace, 'private'::regnamespace, 'storage'::regnamespace)
  and atttypid = 'text'::regtype and not attisdropped
  and (attname ~ '(^|_)(email|url)$' or attname in ('acq_ref', 'created_by', 'paid_by', 'post_author'))
  and attname <> 'admin_email'; -- the owner's address is a setting of the installation

/* Returns a link into the old address's folder with the new folder in it. Other links stay as they are. */
create or replace function private.moved_link(link text, p_old text, p_new text) returns text
language plpgsql immutable strict as $$
begin
  if link like '%/client-files/%' then
    p_old := storage.folder_of(p_old);
    p_new := storage.folder_of(p_new);
  end if;
  return replace(link, '/' || private.in_link(p_old) || '/', '/' || private.in_link(p_new) || '/');
end $$;

/* Moves the files in folders of the old address, and updates the paths that are stored with body photos. */
create or replace function private.move_files(p_old text, p_new text) returns void
language plpgsql as $$
declare
  file record;
begin
  for file in
    select id, bucket, p_new || substr(path, length(p_old) + 1) as path from storage.files
    where bucket <> 'client-files' and starts_with(path, p_old || '/')
    union all
    -- Two people may share a folder here, because its name leaves some characters out. So only this person's files move.
    select id, bucket, replace(path, '/' || storage.folder_of(p_old) || '/', '/' || storage.folder_of(p_new) || '/')
    from storage.files
    where bucket = 'client-files' and owner_email = p_old and split_part(path, '/', 2) = storage.folder_of(p_old)
  loop
    delete from storage.files where bucket = file.bucket and path = file.path and id <> file.id;
    update storage.files set path = file.path where id = file.id;
  end loop;

  update body_photos set photo_paths = array(
    select case when starts_with(path, p_old || '/') then p_new || substr(path, length(p_old) + 1) else path end
    from unnest(photo_paths) with ordinality as p (path, index) order by index)
  where client_email = p_old;
end $$;

/* Returns what an address column holds after the move: this person's new address, or anybody else's unchanged. */
create or replace function private.moved(address text, p_old text, p_new text) returns text
language sql immutable as $$ select case address when p_old then p_new else address end $$;

/* Deletes rows that somebody who is gone has left under the new address. Where a unique key allows only one row, the
   moving row replaces the leftover. */
create or replace function private.drop_leftovers(p_place regclass, p_old text, p_new text) returns void
language plpgsql as $$
declare
  key record;
begin
  for key in
    select coalesce(pg_get_expr(indpred, indrelid), 'true') as condition,
           string_agg(format('%I = $1', name), ' or ') filter (where name is not null) as names_person,
           string_agg(format(case when name is null then 'leftover.%1$I = own.%1$I'
                             else 'leftover.%1$I = private.moved(own.%1$I, $1, $2)' end, attname), ' and ') as same
    from pg_index
    join pg_attribute on attrelid = indrelid and attnum = any(indkey)
    left join private.address_columns on place = attrelid and name = attname and not is_link
    where indrelid = p_place and indisunique
    group by indexrelid, indrelid, indpred
    having count(name) > 0
  loop
    execute format(
      'delete from %1$s where ctid in (
         select leftover.ctid
         from (select ctid, * from %1$s where (%2$s) and (%3$s)) own
         join (select ctid, * from %1$s where %3$s) leftover on leftover.ctid <> own.ctid and %4$s)',
      p_place, key.names_person, key.condition, key.same) using p_old, p_new;
  end loop;
end $$;

/* Gives a person a new address in all tables, and moves their sign-in account. */
create or replace function private.move_address(p_old text, p_new text, p_by_himself boolean) returns void
language plpgsql as $$
declare
  t record;
begin
  perform private.begin_move(p_old, p_new);
  perform private.check_new_address(p_old, p_new, p_by_himself);
  delete from private.former_coaches where client_email = p_new; -- only of the coach with whom they still train
  delete from coach_deputies where senior_email = p_old and deputy_email = p_new; -- or they would be their own deputy
  perform private.move_files(p_old, p_new);
  for t in
    select place, string_agg(format('%I = $1', name), ' or ') filter (where not is_link) as names_person,
           string_agg(format('%1$I = private.%2$s(%1$I, $1, $2)', name,
                             case when is_link then 'moved_link' else 'moved' end), ', ') as moved
    from private.address_columns
    group by place
    having not bool_and(is_link)
    -- Plans and debts follow a trainee's row by their foreign keys. A coach's trainees come last: until the end of the
    -- move, nobody else can update these rows.
    order by (place = 'clients'::regclass) <> exists (select from clients where email = p_old)
  loop
    perform private.drop_leftovers(t.place, p_old, p_new);
    execute format('update %s set %s where %s', t.place, t.moved, t.names_person) using p_old, p_new;
  end loop;
  perform identity.move(p_old, p_new, p_by_himself);
end $$;

/* Lets one address move at a time. Call it before looking at the addresses: two people who move to the same free address at
   once would become one. */
create or replace function private.wait_for_other_moves() returns void
language sql as $$ select pg_advisory_xact_lock(hashtextextended('moves', 0)) $$;

/* Throws if the new address already belongs to somebody, because the person would take their place. Also throws for two
   addresses that are settings of the installation: the platform's owner would lose the platform, and the public site's coach
   its leads. Only a correction by somebody else may replace an empty account at the new address: that is where people sign
   in before their coach has corrected a wrong one. The same goes for an address that only the trainee's own coach had in the
   list before, and where nobody ever signed in. */
create or replace function private.check_new_address(p_old text, p_new text, p_by_himself boolean) returns void
language plpgsql as $$
declare
  coach    constant text := (select coach_email from clients where email = p_old);
  was_used constant boolean := exists (select from identity.accounts where email = p_new and last_sign_in_at is not null);
begin
  if not private.is_address(p_new) or p_new <> private.plain_address(p_new) then
    raise exception 'כתובת מייל לא תקינה';
  end if;
  if private.is_owner(p_old) then
    raise exception 'כתובת מנהל המערכת נקבעת בהגדרות השרת';
  end if;
  if exists (select from private.settings where brand_coach = p_old) then
    raise exception 'לכתובת הזו מגיעות הפניות מהאתר. כדי להחליף אותה, מנהל המערכת משנה אותה קודם בהגדרות השרת';
  end if;
  -- First, because from here on nobody else gets the new address: new trainees and coaches wait until the move is done.
  if private.is_folder_taken(p_new, p_old) then
    raise exception 'הכתובת דומה מדי לכתובת אחרת במערכת. אפשר לרשום כתובת מייל אחרת';
  end if;
  if private.is_taken(p_new, case when p_by_himself or was_used then '' else coalesce(coach, '') end) then
    raise exception 'הכתובת החדשה כבר קיימת במערכת%', case
      when coach <> '' and not p_by_himself and exists (select from private.former_coaches where client_email = p_new)
        and not exists (select from clients where email = p_new)
      then '. אם זו הכתובת של אותו אדם, הוסף אותו שוב עם הכתובת הזו, ואחר כך הסר אותו מהכתובת הישנה' else '' end;
  end if;
  if p_by_himself and (select count(*) from identity.accounts where email in (p_old, p_new)) = 2 then
    raise exception 'הכתובת החדשה כבר קיימת במערכת. אם היא שלך, מנהל המערכת יכול להעביר אליה את החשבון';
  end if;
end $$;

/* Changes a coach's address. Their trainees, wallet, receipts, deputies and sign-in account move with them. The server
   calls this after it has checked who may do it. */
create or replace function rename_coach_email(p_old text, p_new text, p_by_himself boolean default false) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if p_old is null or p_new is null or p_old = p_new then return; end if;
  perform private.wait_for_other_moves();
  if not exists (select from coaches where email = p_old) then
    if exists (select from private.moves where (was, becomes) = (p_old, p_new)) then return; end if; -- a second press
    raise exception 'המאמן לא נמצא';
  end if;
  perform private.move_address(p_old, p_new, p_by_himself);
end $$;
grant execute on function rename_coach_email(text, text, boolean) to server;

/* Changes a trainee's address, also in their sign-in account. The caller must be allowed to manage the account; the
   server has checked this itself. Calling it again does nothing. */
create or replace function rename_client_email(p_old text, p_new text, p_by_himself boolean default false) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  by_server  constant boolean := current_setting('role') = 'server';
  by_himself constant boolean := coalesce(by_server and p_by_himself or p_old = caller_email(), false);
begin
  if p_old is null or p_new is null or p_old = p_new then return; end if;
  if not by_server then
    perform private.must_be_signed_in();
    -- Before looking for the trainee, or the answer would tell anybody who trains here.
    if not manages_accounts(caller_email()) then raise exception 'אין הרשאה לשנות את המייל של מתאמן זה'; end if;
  end if;
  perform private.wait_for_other_moves();
  -- Removed trainees have no row, but what they stored has to follow their account.
  if not exists (select from clients where email = p_old)
     and not (by_server and exists (select from identity.accounts where email = p_old)) then
    if exists (select from private.moves where (was, becomes) = (p_old, p_new))
      and (by_server or account_right(caller_email(), p_new) = 'all') then return; end if;
    raise exception 'המתאמן לא נמצא';
  end if;
  if not (by_server or account_right(caller_email(), p_old) = 'all') or (identity.session()).ends_at is not null then
    raise exception 'אין הרשאה לשנות את המייל של מתאמן זה';
  end if;
  perform private.move_address(p_old, p_new, by_himself);
end $$;
grant execute on function rename_client_email(text, text, boolean) to signed_in, server;

-- While an address moves, other people go on writing about this person, and afterwards open pages and server functions still
-- know the old address. A row under it would be lost. So the database refuses such rows, during the move with the code
-- `MOVED`, and the server writes them again when the move is done, under the new address (backend/data/moves.ts).

create table if not exists private.moves (
  was      text primary key,
  becomes  text not null,
  moved_at timestamptz not null default now()
);

/* From now on, other people's writes about this person are refused. Waits for those that have begun. If one of them
   needs a row that this transaction has already changed, throws `MOVED`, and the server repeats the transaction. */
create or replace function private.begin_move(p_old text, p_new text) returns void
language plpgsql as $$
declare
  latest  constant timestamptz := clock_timestamp() + interval '8 seconds';
  writers text[];
begin
  perform set_config('request.moves', p_old, true); -- the move's own updates need no test, which would double its time
  perform pg_advisory_xact_lock(hashtextextended(p_old, 17));
  select array_agg(virtualtransaction) into writers
  from pg_locks join pg_class on pg_class.oid = relation and relkind = 'r'
  where database = (select oid from pg_database where datname = current_database())
    and mode = 'RowExclusiveLock' and pid <> pg_backend_pid();
  while exists (select from pg_locks where virtualtransaction = any (writers)) loop
    if clock_timestamp() > latest then raise exception 'המערכת עמוסה כרגע. נסה שוב בעוד דקה.'; end if;
    if exists (select from pg_locks where virtualtransaction = any (writers) and not granted
               and pg_backend_pid() = any (pg_blocking_pids(pid))) then
      raise exception using errcode = 'MOVED', message = 'המערכת עמוסה כרגע. נסה שוב בעוד דקה.';
    end if;
    perform pg_sleep(0.01);
  end loop;
  delete from private.moves where was in (p_old, p_new);
  update private.moves set becomes = p_new where becomes = p_old;
  insert into private.moves values (p_old, p_new);
end $$;

/* Returns whether somebody has moved away from one of these addresses, and nobody else has come there. Must not be stable: a
   row that waited for the end of a move has to see it. */
create or replace function private.has_left(variadic p_emails text[]) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  return exists (select from private.moves where was = any (p_emails)
    and not exists (select from clients where email = was) and not exists (select from coaches where email = was));
end $$;
grant execute on function private.has_left(text[]) to guest, signed_in, server; -- it runs as whoever writes the row

/* Watches every table that names people, for new rows and changed addresses. It tests whether a move holds the lock of an
   address, which takes a microsecond, and then whether somebody has left it. The server calls this after the last file. */
create or replace procedure private.watch_moves()
language plpgsql as $$
declare
  t record;
begin
  for t in
    select place, string_agg(quote_ident(name), ', ' order by name) as columns,
      -- Others may invite anybody, also to an address that somebody has left.
      string_agg(format('new.%I', name), ', ' order by name) filter (
        where name ~ '^(client|coach|senior|deputy|owner|studio_owner|user)_email$'
          and place <> 'coach_deputies'::regclass) as members,
      string_agg(format(
        'case when pg_try_advisory_lock_shared(hashtextextended(new.%1$I, 17))
         then not pg_advisory_unlock_shared(hashtextextended(new.%1$I, 17)) else new.%1$I is not null end', name),
        ' or ' order by name) as names_moving
    from private.address_columns where not is_link group by place
  loop
    execute format('create or replace trigger trg_refuse_moving after insert or update of %s on %s for each row when (%s)
      execute function private.refuse_row(''כתובת המייל של אחד המשתתפים משתנה כרגע. נסה שוב בעוד רגע.'', ''MOVED'')',
      t.columns, t.place, t.names_moving);
    -- Triggers run in the order of their names: a move that ends between the two tests is seen by the second.
    continue when t.members is null or t.place::text like 'private.%';
    execute format('create or replace trigger trg_refuse_old_address after insert or update of %s on %s
      for each row when (coalesce(current_setting(''request.moves'', true), '''') = '''' and private.has_left(%s))
      execute function private.refuse_row(''כתובת המייל של אחד המשתתפים השתנתה. רענן את הדף ונסה שוב.'', ''42501'')',
      t.columns, t.place, t.members);
  end loop;
end $$;
