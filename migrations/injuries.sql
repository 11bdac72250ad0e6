-- A trainee's injuries: he and his coach both add to them, perhaps at the same moment. So one record is added
-- or taken away here, and nobody writes back the list that he saw. Row rules decide who may; whoever may not
-- gets no list back.

drop function if exists add_injury(text, text);
/* `p_entry`: the press. One whose answer got lost adds nothing when it comes again. */
create or replace function add_injury(p_client text, p_note text, p_entry uuid default null) returns setof jsonb
language sql set search_path = public, pg_temp as $$
  update clients set injuries = case
    when injuries @> jsonb_build_array(jsonb_build_object('entry', p_entry)) then injuries
    else coalesce(injuries, '[]') || jsonb_strip_nulls(jsonb_build_object(
      'note', btrim(p_note),
      'by', case when email = caller_email() then 'client' else 'coach' end,
      'at', now(),
      'entry', p_entry))
  end
  where email = p_client returning injuries
$$;

/* Of several equal records it takes one; one that is gone already is no error. */
create or replace function remove_injury(p_client text, p_injury jsonb) returns setof jsonb
language sql set search_path = public, pg_temp as $$
  update clients set injuries = coalesce(injuries - (
    select place::int - 1 from jsonb_array_elements(injuries) with ordinality as listed (injury, place)
    where injury = p_injury order by place limit 1), injuries)
  where email = p_client returning injuries
$$;

grant execute on function add_injury(text, text, uuid), remove_injury(text, jsonb) to signed_in;
