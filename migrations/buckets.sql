-- Who may store and read uploaded files, and in which folders. Body photos are private: people who may read a photo's row
-- get a signed link. Files in the other two buckets have public links, which work without these rules.

/* Returns the folders of the body photos that the caller may see. Each folder is named after a trainee's address. */
create or replace function storage.photo_folders() returns setof text
language sql stable parallel safe security definer set search_path = public, pg_temp rows 100 as
$$ select caller_email() union all select my_trainees() $$;

/* Returns a short hash of an address. It names the folder of an address without Latin letters, because paths hold no
   others. Pages compute the same hash (domain/storage-folder.ts): times 31 plus the next character, as a signed 32-bit
   number without its sign, in base 36. JavaScript stores some characters as two units; only the first one counts. */
create or replace function storage.address_number(address text) returns text
language plpgsql immutable strict parallel safe as $$
declare
  letter int;
  number bigint := 0;
  digits text := '';
begin
  for letter in select ascii(one) from unnest(string_to_array(address, null)) one loop
    number := (number * 31 + case when letter < 65536 then letter else 55296 + (letter - 65536) / 1024 end) % 4294967296;
  end loop;
  number := least(number, 4294967296 - number);
  loop
    digits := substr('0123456789abcdefghijklmnopqrstuvwxyz', (number % 36)::int + 1, 1) || digits;
    number := number / 36;
    exit when number = 0;
  end loop;
  return digits;
end $$;

/* Returns the folder of an address in client-files, as the pages name it. If two addresses would share a folder, the
   later one is refused (arrivals.sql), because the folder's name decides whose files these are. */
create or replace function storage.folder_of(address text) returns text
language plpgsql immutable strict parallel safe as $$
declare
  cleaned constant text := regexp_replace(address, '[^A-Za-z0-9._@-]', '', 'g');
begin
  return case when cleaned ~ '[A-Za-z0-9].*[A-Za-z0-9].*[A-Za-z0-9]' then cleaned
    else 'c' || storage.address_number(address) end;
end $$;

/* Returns the caller's own folder in client-files. */
create or replace function storage.own_folders() returns setof text
language sql stable parallel safe security definer set search_path = public, pg_temp rows 1 as
$$ select storage.folder_of(caller_email()) $$;

grant execute on function storage.photo_folders(), storage.own_folders() to signed_in;

-- Anybody with an e-mail address can sign in, but only coaches and trainees may store files. This applies in addition to
-- the rules below.
create policy belongs_here on storage.files as restrictive for insert to signed_in with check ((select belongs_here()));

-- body-photos: <trainee's address>/<file>
create policy bphotos_select on storage.files for select to signed_in using (
  bucket = 'body-photos' and split_part(path, '/', 1) in (select storage.photo_folders()));

create policy bphotos_insert on storage.files for insert to signed_in with check (
  bucket = 'body-photos' and split_part(path, '/', 1) in (select storage.photo_folders()));

create policy bphotos_update on storage.files for update to signed_in using (
  bucket = 'body-photos' and split_part(path, '/', 1) in (select storage.photo_folders()));

create policy bphotos_delete on storage.files for delete to signed_in using (
  bucket = 'body-photos' and split_part(path, '/', 1) in (select storage.photo_folders()));

-- client-files: <messages, feed or set-videos>/<the writer's folder>/<file>. These files are never overwritten.
create policy files_insert on storage.files for insert to signed_in with check (
  bucket = 'client-files' and split_part(path, '/', 2) in (select storage.own_folders())
  and split_part(path, '/', 1) in ('messages', 'feed', 'set-videos')
  and ((select is_senior()) or (select is_trainee())));

-- A deputy may only send files in chats.
create policy dep_files_select on storage.files for select to signed_in using (
  bucket = 'client-files' and split_part(path, '/', 2) in (select storage.own_folders())
  and split_part(path, '/', 1) = 'messages'
  and exists (select from my_seniors()));

create policy dep_files_insert on storage.files for insert to signed_in with check (
  bucket = 'client-files' and split_part(path, '/', 2) in (select storage.own_folders())
  and split_part(path, '/', 1) = 'messages'
  and exists (select from my_seniors()));

-- coach-assets: the coach's brand files, overwritten at each save, in a folder named after the coach's address. Also
-- exercise videos.
create policy assets_select on storage.files for select to signed_in using (
  bucket = 'coach-assets' and split_part(path, '/', 1) = (select as_coach()));

create policy assets_insert on storage.files for insert to signed_in with check (
  bucket = 'coach-assets' and split_part(path, '/', 1) in ((select as_coach()), 'coach-exercises')
  and (select as_coach()) = (select caller_email()));

create policy assets_update on storage.files for update to signed_in using (
  bucket = 'coach-assets' and split_part(path, '/', 1) = (select as_coach()));

-- The owner can access all body photos, and manages the shared exercise videos in coach-assets.
create policy files_admin on storage.files for all to signed_in using (
  bucket in ('body-photos', 'coach-assets') and (select is_admin()));
