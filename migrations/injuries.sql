-- A trainee's list of injuries. The trainee and the coach may change it at the same moment, so these procedures add or
-- remove one record, and nobody saves the whole list. Row rules decide who may do this; others get no list back.

create or replace function add_injury(p_client text, p_note text) returns setof jsonb
language sql set search_path = public, pg_temp as $$
  update clients set injuries = coalesce(injuries, '[]') || jsonb_strip_nulls(jsonb_build_object(
    'note', btrim(p_note), 'by', case when email = caller_email() then 'client' else 'coach' end, 'at', now()))
  where email = p_client returning injuries
$$;

/* Removes one record, also if several are equal. It is no error if the record is already gone. */
create or replace function remove_injury(p_client text, p_injury jsonb) returns setof jsonb
language sql set search_path = public, pg_temp as $$
  update clients set injuries = coalesce(injuries - (
    select index::int - 1 from jsonb_array_elements(injuries) with ordinality as listed (injury, index)
    where injury = p_injury order by index limit 1), injuries)
  where email = p_client returning injuries
$$;

grant execute on function add_injury(text, text), remove_injury(text, jsonb) to signed_in;
