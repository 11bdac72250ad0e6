-- People are known by their addresses, so a new address has to reach every row that names the old one, the files
-- in folders that bear it, and the links to them. All of it moves in one transaction, the sign-in account too.

-- Where addresses stand: columns called `email` or `…_email`, and the few with other names. A column called
-- `…_url` beside them may hold a link into the person's folder.
create or replace view private.address_columns as
select attrelid::regclass as place, attname as name, attname ~ 'url$' as is_link
from pg_attribute
join pg_class on pg_class.oid = attrelid and relkind = 'r'
where relnamespace in ('public'::regnamespace, 'private'::regnamespace, 'storage'::regnamespace)
  and atttypid = 'text'::regtype and not attisdropped
  and (attname ~ '(^|_)(email|url)$' or attname in ('acq_ref', 'created_by', 'paid_by', 'post_author'))
  and attname <> 'admin_email'; -- the owner's own address is a setting of the installation

drop function if exists private.folder_of(text);

/* A link into a folder of the old address, after the folder has moved; any other link as it is. */
create or replace function private.moved_link(link text, p_old text, p_new text) returns text
language plpgsql immutable strict as $$
begin
  if link like '%/client-files/%' then
    p_old := storage.folder_of(p_old);
    p_new := storage.folder_of(p_new);
  end if;
  return replace(link, '/' || private.in_link(p_old) || '/', '/' || private.in_link(p_new) || '/');
end $$;

/* Moves the files that lie in folders of the old address, and the paths that body photos keep of theirs. */
create or replace function private.move_files(p_old text, p_new text) returns void
language plpgsql as $$
declare
  file record;
begin
  for file in
    select id, bucket, p_new || substr(path, length(p_old) + 1) as path from storage.files
    where bucket <> 'client-files' and starts_with(path, p_old || '/')
    union all
    -- Two addresses may share a folder here: the letters that parted them are left out of it.
    select id, bucket, replace(path, '/' || storage.folder_of(p_old) || '/', '/' || storage.folder_of(p_new) || '/')
    from storage.files
    where bucket = 'client-files' and owner_email = p_old and split_part(path, '/', 2) = storage.folder_of(p_old)
  loop
    delete from storage.files where bucket = file.bucket and path = file.path and id <> file.id;
    update storage.files set path = file.path where id = file.id;
  end loop;

  update body_photos set photo_paths = array(
    select case when starts_with(path, p_old || '/') then p_new || substr(path, length(p_old) + 1) else path end
    from unnest(photo_paths) with ordinality as p (path, place) order by place)
  where client_email = p_old;
end $$;

/* What an address column holds afterwards: this person's new address, or anybody else's as it was. */
create or replace function private.moved(address text, p_old text, p_new text) returns text
language sql immutable as $$ select case address when p_old then p_new else address end $$;

/* Rows may be left under the new address from somebody who is gone. Where a unique key has room for one row only,
   the one that moves replaces the leftover. */
create or replace function private.drop_leftovers(p_place regclass, p_old text, p_new text) returns void
language plpgsql as $$
declare
  key record;
begin
  for key in
    select coalesce(pg_get_expr(indpred, indrelid), 'true') as condition,
           string_agg(format('%I = $1', name), ' or ') filter (where name is not null) as names_him,
           string_agg(format(case when name is null then 'leftover.%1$I = his.%1$I'
                             else 'leftover.%1$I = private.moved(his.%1$I, $1, $2)' end, attname), ' and ') as same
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
         from (select ctid, * from %1$s where (%2$s) and (%3$s)) his
         join (select ctid, * from %1$s where %3$s) leftover on leftover.ctid <> his.ctid and %4$s)',
      p_place, key.names_him, key.condition, key.same) using p_old, p_new;
  end loop;
end $$;

/* Gives a person a new address, everywhere. He keeps his keys when he has chosen it himself. Otherwise the mail of the old
   address may be another person's, and what it has proved opens the account for half a day: he finishes his workout. */
drop function if exists private.move_address(text, text);
create or replace function private.move_address(p_old text, p_new text, p_by_himself boolean) returns void
language plpgsql as $$
declare
  t record;
  -- What others give to a coach's address waits for its mail, so even a password that the owner has set counts as moved.
  unproved constant text := case when p_by_himself and private.has_panel(p_old) then '' end;
begin
  perform private.move_files(p_old, p_new);
  for t in
    select place, string_agg(format('%I = $1', name), ' or ') filter (where not is_link) as names_him,
           string_agg(format('%1$I = private.%2$s(%1$I, $1, $2)', name,
                             case when is_link then 'moved_link' else 'moved' end), ', ') as moved
    from private.address_columns
    group by place
    having not bool_and(is_link)
    order by place <> 'clients'::regclass -- plans and debts follow it by their foreign keys
  loop
    perform private.drop_leftovers(t.place, p_old, p_new);
    execute format('update %s set %s where %s', t.place, t.moved, t.names_him) using p_old, p_new;
  end loop;
  -- Links that were sent to the old address do not follow the account.
  update identity.accounts set email = p_new, proved_email = coalesce(proved_email, unproved),
    ends_at = private.end_of_moved(proved_email, p_new, p_by_himself, ends_at)
  where email = p_old;
  update identity.sessions s set proved_email = coalesce(s.proved_email, unproved),
    ends_at = private.end_of_moved(s.proved_email, p_new, p_by_himself, s.ends_at)
  from identity.accounts a where a.id = s.account_id and a.email = p_new;
end $$;

/* How long a key opens the account under its new address. Empty: as long as it is one. */
create or replace function private.end_of_moved(p_proved text, p_new text, p_by_himself boolean, p_ends timestamptz) returns timestamptz
language sql stable as $$
  select case when p_proved <> p_new then case when p_by_himself then p_ends else coalesce(p_ends, now() + interval '12 hours') end end
$$;

/* Refuses an address that stands for somebody already: whoever moved to it would take his place. The owner's own
   is a setting of the installation, and he would lose the platform with it. */
create or replace function private.check_new_address(p_old text, p_new text) returns void
language plpgsql as $$
begin
  if not private.is_address(p_new) or p_new <> private.plain_address(p_new) then
    raise exception 'כתובת מייל לא תקינה';
  end if;
  if private.is_owner(p_old) then
    raise exception 'כתובת בעל הפלטפורמה נקבעת בהגדרות השרת';
  end if;
  if is_known_address(p_new) or (select count(*) from identity.accounts where email in (p_old, p_new)) = 2 then
    raise exception 'הכתובת החדשה כבר קיימת במערכת';
  end if;
  if private.is_folder_taken(p_new, p_old) then
    raise exception 'הכתובת דומה מדי לכתובת אחרת במערכת';
  end if;
end $$;

/* A coach changes his address: his trainees, wallet, receipts and deputies come with him, and so does his sign-in
   account. The server calls this once it has asked who may. */
drop function if exists rename_coach_email(text, text);
create or replace function rename_coach_email(p_old text, p_new text, p_by_himself boolean default false) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if p_old is null or p_new is null or p_old = p_new then return; end if;
  if not exists (select from coaches where email = p_old) then raise exception 'המאמן לא נמצא'; end if;
  perform private.check_new_address(p_old, p_new);
  perform private.move_address(p_old, p_new, p_by_himself);
end $$;
grant execute on function rename_coach_email(text, text, boolean) to server;

/* Moves a trainee, and his sign-in account, to a new address. Whoever may manage the account does it; the server has
   asked by itself. The same again finds it done. */
drop function if exists rename_client_email(text, text);
create or replace function rename_client_email(p_old text, p_new text, p_by_himself boolean default false) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  by_server constant boolean := current_setting('role') = 'server';
begin
  if p_old is null or p_new is null or p_old = p_new then return; end if;
  if not by_server then perform private.must_be_signed_in(); end if;
  perform from clients where email = p_old for update;
  if not found then
    if account_right(caller_email(), p_new) in ('all', 'keys') then return; end if;
    raise exception 'המתאמן לא נמצא';
  end if;
  if not (by_server or account_right(caller_email(), p_old) in ('all', 'keys')) then
    raise exception 'אין הרשאה לשנות את המייל של מתאמן זה';
  end if;
  perform private.check_new_address(p_old, p_new);
  perform private.move_address(p_old, p_new, coalesce(by_server and p_by_himself or p_old = caller_email(), false));
end $$;
grant execute on function rename_client_email(text, text, boolean) to signed_in, server;
