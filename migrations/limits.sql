-- Limits what people can write, in all tables: the values, how much in one day, and links to files. A name of a million
-- letters would travel with every list that shows it, and no page can show the day "infinity". A column's limit depends
-- on its name and type.

/* Returns how long a text or document may be, in bytes. A Hebrew letter takes two. A training plan (`plan`) also holds
   every block that its coach has archived: a long block takes 50,000 bytes, and a new one comes each month. A deputy
   proposes the whole plan (`payload`). The coach's panel reloads the newest 50 notices (`data`) all the time, and a finished
   workout takes 300 bytes. */
create or replace function private.longest(p_column text, p_type regtype) returns int
language sql immutable as $$
  select case
    when p_type <> 'text'::regtype then
      case when p_column in ('plan', 'payload') then 3000000 when p_column = 'archive' then 1000000
           when p_column = 'data' then 20000 else 100000 end
    when p_column ~ '(^|_)(name|phone|title|label|number|email|status|version)$|^reason$' then 600
    when p_column = 'lead_note' then 4000              -- strangers write it, and coaches load all of them
    when p_column = 'signature_data' then 1000000      -- a drawing
    else 40000 end
$$;

/* Adds the limits to every table. The server calls this after the last file, so that later files' tables get them too. */
create or replace procedure private.limit_columns()
language plpgsql as $$
declare
  t       record;
  earlier text;
begin
  for t in
    select place, checks, 'limits_' || left(md5(checks), 8) as name
    from (
      select place, string_agg(format('((%s) is not false or private.refuse(%L, %L))', fits, reason, code),
             ' and ' order by code, reason) as checks
      from (
        select attrelid::regclass as place, reason, code,
          string_agg(format(fits, attname, private.longest(attname, atttypid)), ' and ' order by attname) as fits
        from pg_attribute join pg_class on pg_class.oid = attrelid and relkind = 'r'
        join (values
          ('{text}'::regtype[], '', 'הטקסט ארוך מדי', 'P0001', 'octet_length(%I) <= %s'),
          ('{json,jsonb,text[],bigint[],integer[]}', '', 'הטקסט ארוך מדי', 'P0001', 'pg_column_size(%I) <= %s'),
          -- PostgreSQL knows days that calendars don't: "infinity", 44 BC, the year 12026.
          ('{date,timestamptz}', '', 'אין תאריך כזה', '22008', '%1$I >= ''0001-01-01'' and %1$I < ''10000-01-01'''),
          -- Pages can't compute with numbers such as one of a hundred thousand digits.
          ('{numeric}', '', 'מספר לא תקין', '22003', 'abs(%1$I) < 1e12 and scale(%1$I) <= 30'),
          -- Shekels and credits. Many of them can be added up, and still fit into a column.
          ('{numeric,integer}', '(^|_)(amount|price|cost)(_total|_paid)?$', 'הסכום גדול מדי', '22003',
           'abs(%1$I) < 10000000')
        ) as limited (types, names, reason, code, fits) on atttypid = any (types) and attname ~ names
        where relnamespace = 'public'::regnamespace and attnum > 0 and not attisdropped and attgenerated = ''
        group by attrelid, reason, code) of_columns
      group by place) of_tables
    where not exists (select from pg_constraint where conrelid = place and conname = 'limits_' || left(md5(checks), 8))
  loop
    for earlier in select conname from pg_constraint where conrelid = t.place and conname like 'limits_%' loop
      execute format('alter table %s drop constraint %I', t.place, earlier);
    end loop;
    execute format('alter table %s add constraint %I check (%s) not valid', t.place, t.name, t.checks);
  end loop;
end $$;

-- How much each account has written today. Nobody types a hundredth of the limit, but a program could fill the disk.

create table if not exists private.written (
  email    text primary key,
  day      date not null,
  portions int not null,                               -- of 4 MB
  full_at  timestamptz                                 -- from then on, nothing more can be written on this day
);

/* Counts a portion. The trigger runs for one row in thousands, at random: the more bytes a row has, the more often. So
   writing a row costs next to nothing, and simultaneous requests don't wait for the counter. Coaches get more, because
   they save long plans all day and write to all their trainees. */
create or replace function private.count_written() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := caller_email();
begin
  if me is not null then
    insert into private.written as w values (me, current_date, 1)
    on conflict (email) do update set day = current_date,
      portions = case w.day when current_date then w.portions else 0 end + 1,
      full_at = case when w.day = current_date then
        coalesce(w.full_at, case when w.portions >= case when private.is_coach(me) then 500 else 50 end then now() end) end;
  end if;
  return null;
end $$;

/* The transaction that reaches the limit may finish. If it failed, its portions wouldn't count. */
create or replace function private.refuse_full() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if exists (select from private.written where email = caller_email() and day = current_date and full_at < now()) then
    raise exception 'שמרת היום כמות גדולה מדי של נתונים. אפשר להמשיך מחר.';
  end if;
  return null;
end $$;

-- How many rows each account has added to a table today. Without a limit, whoever may write one row could write a million,
-- and others would load them all.
create table if not exists private.rows_added (
  email   text not null,
  place   text not null,
  day     date not null,
  number  int not null,
  full_at timestamptz,                                 -- from then on, the account can add no more on this day
  primary key (email, place)
);

/* Counts rows. Its arguments are the number for a day, and how many rows one call stands for: where many are allowed, the
   trigger runs for few of them, at random, so that simultaneous requests don't wait for the counter. The transaction that
   reaches the number may finish: refused, it would take back its count too. But it may not go on to twice the number. */
create or replace function private.count_rows() returns trigger
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  me    constant text := caller_email();
  most  constant int := tg_argv[0];
  added int;
begin
  if me is null then return null; end if;
  insert into private.rows_added as r values (me, tg_table_name, current_date, tg_argv[1]::int)
  on conflict (email, place) do update set day = current_date,
    number = case r.day when current_date then r.number else 0 end + excluded.number,
    full_at = case when r.day = current_date then
      coalesce(r.full_at, case when r.number + excluded.number >= most then now() end) end
  returning number into added;
  if added > 2 * most then perform private.refuse_more(); end if;
  return null;
end $$;

create or replace function private.refuse_more() returns void language plpgsql as
$$ begin raise exception 'הוספת היום יותר מדי פריטים מהסוג הזה. אפשר להמשיך מחר.'; end $$;

/* Refuses new rows of an account that has reached its number for today. Rows that triggers add count too, but aren't
   refused: otherwise the account couldn't change or delete other rows either. */
create or replace function private.refuse_rows() returns trigger
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
begin
  if exists (
    select from private.rows_added
    where (email, place, day) = (caller_email(), tg_table_name, current_date) and full_at < now()) then
    perform private.refuse_more();
  end if;
  return null;
end $$;

/* Adds these triggers to every table. The server calls this after the last file. */
create or replace procedure private.limit_rows()
language plpgsql as $$
declare
  t record;
begin
  for t in
    select attrelid::regclass as place, concat_ws(' + ', 200, string_agg(
      format('coalesce(pg_column_size(new.%I), 0)', attname), ' + ' order by attname) filter (where attlen = -1)) as bytes
    from pg_attribute join pg_class on pg_class.oid = attrelid and relkind = 'r'
    where (relnamespace in ('public'::regnamespace, 'storage'::regnamespace) or attrelid = 'private.presses'::regclass)
      and attnum > 0 and not attisdropped
    group by attrelid
  loop
    execute format('create or replace trigger trg_count_written after insert or update on %s
      for each row when (random() * 4000000 < %s) execute function private.count_written()', t.place, t.bytes);
    execute format('create or replace trigger trg_refuse_full before insert or update on %s
      for each statement execute function private.refuse_full()', t.place);
  end loop;

  for t in select to_regclass(place) as place, number from private.rows_a_day where to_regclass(place) is not null loop
    execute format('create or replace trigger trg_count_rows after insert on %s
      for each row when (random() * %s < 50) execute function private.count_rows(%s, %s)',
      t.place, case when t.number > 1000 then t.number else 0 end,
      t.number, case when t.number > 1000 then t.number / 50 else 1 end);
    execute format('create or replace trigger trg_refuse_rows before insert on %s
      for each statement when (pg_trigger_depth() = 0) execute function private.refuse_rows()', t.place);
  end loop;
end $$;

-- Pictures and files in people's rows must have been uploaded here. From another server, whoever wrote the row would
-- learn who looks at it, when and from where. Exercise videos and the shop's pictures may come from anywhere.

do $do$
declare
  t record;
begin
  for t in
    select attrelid::regclass as place, string_agg(attname, ', ' order by attname) as columns, string_agg(
      format($$new.%I !~ '^https?://[^[:space:]/"\\@?#]+/storage/v1/public/'$$, attname),
      ' or ' order by attname) as is_foreign
    from pg_attribute
    where attrelid in ('messages'::regclass, 'group_messages'::regclass, 'feed_posts'::regclass, 'coaches'::regclass,
                       'intake_forms'::regclass)
      and attname ~ '_url$' and not attisdropped
    group by attrelid
  loop
    execute format($$create or replace trigger trg_foreign_file before insert or update of %s on %s for each row
      when (current_user = 'signed_in' and (%s)) execute function private.refuse_row('אפשר לשמור רק קובץ שהועלה לכאן')$$,
      t.columns, t.place, t.is_foreign);
  end loop;
end $do$;
