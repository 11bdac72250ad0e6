-- Deletes stored files from the server's disk. Deleting a row of storage.files leaves the file itself behind. So a
-- trigger notes the file's id here in the same transaction, whatever deleted the row, and the server deletes exactly the
-- noted files. It never guesses which files are still needed.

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

create or replace trigger trg_note_deleted after delete on storage.files
  for each row execute function storage.note_removed();

-- Replacing a file gives it a new id, and leaves the old content behind.
create or replace trigger trg_note_replaced after update of id on storage.files
  for each row when (old.id <> new.id) execute function storage.note_removed();

-- Deletes public files that no row links to any more. Links are in columns `…_url`, and in the exercise videos inside
-- plans, archives and templates. When a row drops a link, a trigger notes it here. Every hour the server checks whether
-- any other row has the same link.

create table if not exists storage.let_go (
  link   text not null,                                -- <bucket>/<path>, as spelled in the link
  writer text not null,                                -- who wrote the row: only their own file is deleted
  primary key (link, writer)
);

create or replace function storage.links_in(t text) returns setof text
language sql immutable as $$
  select distinct link[1] from regexp_matches(t, '/storage/v1/public/([^][\s"''<>()\\?#]+)', 'g') link
$$;

/* Returns a folder or a path as it is spelled in links, percent-encoded. */
create or replace function private.in_link(folder text) returns text
language sql immutable as $$
  select string_agg(case when sign ~ '[A-Za-z0-9_.!~*''()/-]' then sign
    else regexp_replace(upper(encode(convert_to(sign, 'UTF8'), 'hex')), '(..)', '%\1', 'g') end, '' order by index)
  from string_to_table(folder, null) with ordinality as s (sign, index)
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

/* Adds the trigger to every table that can link to files. The server calls this after the last file, so that later
   files' tables get it too. */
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

/* Deletes the files that no row links to any more, and returns their number. */
create or replace function storage.remove_unnamed() returns int
language plpgsql as $$
declare
  unnamed uuid[];
  links   text[];                                      -- two for each file: its stored name, and how links spell it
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
