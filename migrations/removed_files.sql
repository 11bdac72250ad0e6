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

-- A public file goes with the last row that names it. Rows name files by their links, in columns `…_url` and inside
-- plans, which keep their exercises' films, also in archive and templates. Whoever stops naming a file leaves its link
-- here, and once an hour the server looks whether anybody else names it.

create table if not exists storage.let_go (
  link   text not null,                                -- the bucket and the path, as the link spelled them
  writer text not null,                                -- whose row it was: only his own file goes
  primary key (link, writer)
);

create or replace function storage.links_in(t text) returns setof text
language sql immutable as $$
  select distinct link[1] from regexp_matches(t, '/storage/v1/public/([^][\s"''<>()\\?#]+)', 'g') link
$$;

/* A folder, or a whole path, as it is written in a link. */
create or replace function private.in_link(folder text) returns text
language sql immutable as $$
  select string_agg(case when sign ~ '[A-Za-z0-9_.!~*''()/-]' then sign
    else regexp_replace(upper(encode(convert_to(sign, 'UTF8'), 'hex')), '(..)', '%\1', 'g') end, '' order by place)
  from string_to_table(folder, null) with ordinality as s (sign, place)
$$;

create or replace function storage.let_go() returns trigger
language plpgsql security definer set search_path = storage, public, pg_temp as $$
declare
  before constant jsonb := to_jsonb(old);
  after  constant text := case tg_op when 'UPDATE' then to_jsonb(new)::text else '' end;
begin
  insert into storage.let_go
  select link, writer
  from storage.links_in(before::text) link,
    coalesce(before ->> 'sender_email', before ->> 'author_email', before ->> 'coach_email', caller_email()) writer
  where writer is not null and link not in (select storage.links_in(after))
  on conflict do nothing;
  return null;
end $$;

/* Watches every table that names files. The server calls this after the last file, so that tables of later files are
   watched too. */
create or replace procedure storage.watch_links()
language plpgsql as $$
declare
  t record;
begin
  for t in
    select attrelid::regclass as place, string_agg(quote_ident(attname), ', ' order by attname) as columns,
      string_agg(format('old.%I is not null', attname), ' or ' order by attname) as names_some
    from pg_attribute join pg_class on pg_class.oid = attrelid and relkind = 'r'
    where relnamespace = 'public'::regnamespace and not attisdropped
      and (attname ~ '_url$' or (relname, attname) in (
        ('training_plans', 'plan'), ('plan_templates', 'plan'), ('pending_changes', 'payload')))
    group by attrelid
  loop
    execute format('create or replace trigger trg_let_go after delete or update of %s on %s
      for each row when (%s) execute function storage.let_go()', t.columns, t.place, t.names_some);
  end loop;
end $$;

/* Removes the files whose last row is gone, and tells how many. */
create or replace function storage.remove_unnamed() returns int
language plpgsql as $$
declare
  unnamed uuid[];
  links   text[];                                      -- of each file two: as it is called, and as links spell it
  place   record;
  removed int;
begin
  with gone as (delete from storage.let_go returning *), spelled as (
    select id, owner_email, unnest(array[name, private.in_link(name)]) as link
    from (select id, owner_email, bucket || '/' || path as name from storage.files
          where owner_email in (select writer from gone)) named
  )
  select array_agg(id), array_agg(s.link) into unnamed, links
  from spelled s where id in (select id from spelled join gone on (gone.link, writer) = (spelled.link, owner_email));

  for place in
    select tgrelid::regclass as name, format('concat_ws('' '', %s)', string_agg(quote_ident(attname), ', ')) as texts
    from pg_trigger join pg_attribute on attrelid = tgrelid and attnum = any (tgattr)
    where tgname = 'trg_let_go' group by tgrelid
  loop
    exit when cardinality(unnamed) = 0;
    execute format(
      'select array_agg(file), array_agg(link) from unnest($1, $2) given (file, link)
       where file not in (
         select file from %s, storage.links_in(%s) named join unnest($1, $2) given (file, link) on link = named)',
      place.name, place.texts) into unnamed, links using unnamed, links;
  end loop;
  delete from storage.files where id = any (unnamed);
  get diagnostics removed = row_count;
  return removed;
end $$;
