-- A frozen trainee pauses, and the end of his coaching moves with the pause.

/* Freezes him through a day, or ends the freeze when there is none. His coaching ends later, or earlier, by
   as many days as the frozen time ahead of him grew or shrank: freezing twice counts once. Today is the day
   where the caller is. Row rules decide who may; whoever may not gets no row back. */
create or replace function set_freeze(p_client text, p_today date, p_until date) returns setof clients
language sql set search_path = public, pg_temp as $$
  update clients set
    frozen_until = p_until,
    coaching_end = coaching_end + (coalesce(p_until, p_today) - greatest(frozen_until, p_today))
  where email = p_client returning *
$$;

grant execute on function set_freeze(text, date, date) to signed_in;
