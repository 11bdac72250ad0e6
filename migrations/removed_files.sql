-- The bytes of a stored file lie on the server's disk, so removing its row leaves them behind. Whoever removes
-- the row (the storage interface, a deleted account, a replaced logo), the id is noted here in the same
-- transaction, and the server clears the disk by this list: it never guesses which files are no longer needed.

create table if not exists storage.removed (
  id         uuid primary key,
  removed_at timestamptz not null default now()
);

create or replace function storage.note_removed() returns trigger
language plpgsql security definer set search_path = storage, pg_temp as $$
begin
  insert into removed (id) values (old.id) on conflict do nothing;
  return null;
end $$;

drop trigger if exists trg_note_deleted on storage.files;
create trigger trg_note_deleted after delete on storage.files
  for each row execute function storage.note_removed();

-- A replaced file gets a new id.
drop trigger if exists trg_note_replaced on storage.files;
create trigger trg_note_replaced after update of id on storage.files
  for each row when (old.id <> new.id) execute function storage.note_removed();
