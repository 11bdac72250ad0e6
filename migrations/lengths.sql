-- How long what people write may be, for all tables: a name of a million letters would travel with every list that it
-- stands in. A new column finds its limit here by its name, in bytes: a Hebrew letter takes two.

create or replace function private.longest(p_column text) returns int
language sql immutable as $$
  select case
    when p_column ~ '(^|_)(name|phone|title|label|number|email)$' then 600
    when p_column = 'signature_data' then 1000000      -- a drawing
    else 40000 end
$$;

/* The limit's refusal, in words for people. Not immutable, or it would be asked before the limit. */
create or replace function private.too_long() returns boolean
language plpgsql as $$ begin raise exception 'הטקסט ארוך מדי'; end $$;
grant execute on function private.too_long() to guest, signed_in, server; -- whoever writes a row

do $$
declare
  t       record;
  earlier text;
begin
  for t in
    select place, fits, shortened, 'lengths_' || left(md5(fits), 8) as name
    from (
      select attrelid::regclass as place,
        string_agg(format('octet_length(%I) <= %s', attname, private.longest(attname)), ' and ' order by attnum) as fits,
        string_agg(format('%1$I = left(%1$I, %2$s)', attname, private.longest(attname) / 4), ', ') as shortened
      from pg_attribute join pg_class on pg_class.oid = attrelid and relkind = 'r'
      where relnamespace = 'public'::regnamespace and atttypid = 'text'::regtype and attnum > 0 and not attisdropped
        and attgenerated = ''
      group by attrelid) limited
    where not exists (
      select from pg_constraint where conrelid = place and conname = 'lengths_' || left(md5(fits), 8))
  loop
    -- Their rows are also changed at night and by the way. One that is too long already would stop that.
    if t.place in ('clients'::regclass, 'coaches'::regclass, 'client_packages'::regclass) then
      execute format('update %s set %s where not (%s)', t.place, t.shortened, t.fits);
    end if;
    for earlier in select conname from pg_constraint where conrelid = t.place and starts_with(conname, 'lengths_') loop
      execute format('alter table %s drop constraint %I', t.place, earlier);
    end loop;
    execute format('alter table %s add constraint %I check ((%s) is not false or private.too_long()) not valid',
                   t.place, t.name, t.fits);
  end loop;
end $$;

-- Documents are as long as they must be, but for those that lists carry.
create or replace function private.refuse_long_row() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin perform private.too_long(); return null; end $$;

drop trigger if exists trg_short_injuries on clients;
create trigger trg_short_injuries before insert or update of injuries, deload on clients
  for each row when (pg_column_size(new.injuries) > 100000 or pg_column_size(new.deload) > 100000)
  execute function private.refuse_long_row();

drop trigger if exists trg_short_plans on coaches;
create trigger trg_short_plans before insert or update of plans, plan_prices on coaches
  for each row when (pg_column_size(new.plans) > 100000 or pg_column_size(new.plan_prices) > 100000)
  execute function private.refuse_long_row();

drop trigger if exists trg_short_notice on coach_notifications;
create trigger trg_short_notice before insert or update of data on coach_notifications
  for each row when (pg_column_size(new.data) > 100000) execute function private.refuse_long_row();
