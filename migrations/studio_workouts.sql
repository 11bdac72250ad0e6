-- Which workout of their plan a trainee does in each class of the week. A studio's owner may not read the plans of other
-- coaches' trainees, so they get only the label of one day.

/* Returns the label of a plan's day. "יום א׳ — PUSH" gives "PUSH". A day without such a title is named after its
   muscles. A plain hyphen doesn't separate: "פול-באדי" is one name. */
create or replace function zv_split_label(p_day jsonb) returns text
language sql immutable parallel safe set search_path = public, pg_temp as $$
  select coalesce(
    nullif(btrim(coalesce(substring(title from '[—–]\s*(.*)'), substring(title from ':\s*(.*)'))), ''),
    (select string_agg(btrim(muscle), ', ' order by index)
     from jsonb_array_elements_text(
       case when jsonb_typeof(p_day -> 'muscles') = 'array' then p_day -> 'muscles' end)
       with ordinality as muscles (muscle, index)
     where btrim(muscle) <> ''),
    title)
  from (select coalesce(nullif(btrim(p_day ->> 'day'), ''), nullif(btrim(p_day ->> 'name'), ''))) as day (title)
  where jsonb_typeof(p_day) = 'object'
$$;

/* Returns the workouts in the classes of the caller's studio between two moments. A trainee's classes are numbered
   through the whole week, Sunday to Saturday, including classes outside this time. */
create or replace function studio_week_workouts(p_from timestamptz, p_to timestamptz)
returns table (booking_id bigint, seq int, split_day int, split_total int, label text)
language plpgsql stable security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
begin
  perform private.must_be_signed_in();
  return query
    with booked as (
      select b.id, b.client_email, s.slot_start,
        row_number() over (
          partition by b.client_email, s.slot_start::date - extract(dow from s.slot_start)::int
          order by s.slot_start, b.id)::int as n
      from studio_bookings b
      join studio_slots s on s.id = b.slot_id
      where b.owner_email = as_coach() and s.owner_email = as_coach() and b.status <> 'cancelled'
        -- wide enough that the weeks at both ends are complete
        and s.slot_start between p_from - interval '8 days' and p_to + interval '8 days'
    ), plans as (
      select client_email, days, nullif(jsonb_array_length(days), 0) as total
      from training_plans
      -- older plans are a bare list of days
      cross join lateral (
        select case when jsonb_typeof(plan) = 'array' then plan else plan -> 'active' end) as training (days)
      where client_email in (select client_email from booked) and jsonb_typeof(days) = 'array'
    )
    select id, n, (n - 1) % total + 1, total, zv_split_label(days -> (n - 1) % total)
    from booked left join plans using (client_email)
    where slot_start >= p_from and slot_start < p_to;
end $$;

grant execute on function zv_split_label(jsonb), studio_week_workouts(timestamptz, timestamptz) to signed_in;
