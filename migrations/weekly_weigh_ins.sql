-- Every Friday, sends each coach their trainees' weigh-ins of the week, as chat messages from the trainees.

-- The reports that were sent. The table has no row rules, so only the procedure can use it.
create table if not exists weigh_in_reports (
  client_email text not null,
  week_start   date not null,
  sent_at      timestamptz not null default now(),
  primary key (client_email, week_start)
);

create or replace function private.kilograms(weight numeric) returns text language sql immutable as
$$ select rtrim(to_char(weight, 'FM999990.9'), '.') || ' ק״ג' $$; -- removes the point after a whole number

/* Sends this week's reports that weren't sent yet, or all of them if forced, and returns their number. A week runs from
   Sunday to Thursday, because people eat differently at the weekend. `failed` says whose report couldn't
   be sent, and why. */
create or replace function send_weekly_weigh_ins(p_force boolean default false, out sent int, out failed text[])
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  sunday   date := current_date - extract(dow from current_date)::int;
  thursday date := sunday + 4;
  weekdays text[] := array['ראשון', 'שני', 'שלישי', 'רביעי', 'חמישי', 'שישי', 'שבת'];
  report   record;
begin
  sent := 0;
  for report in
    select c.email, c.coach_email, concat_ws(E'\n',
      '⚖️ שקילות השבוע — ' || private.shown_name(c.name, c.email),
      to_char(sunday, 'FMDD/FMMM') || '–' || to_char(thursday, 'FMDD/FMMM'),
      '',
      string_agg(to_char(date, 'FMDD/FMMM') || ' יום ' || weekdays[extract(dow from date) + 1]
        || ' — ' || private.kilograms(weight), E'\n' order by date),
      '━━━━━━━━━━',
      'ממוצע שבועי: ' || private.kilograms(avg(weight)) || ' ('
        || case count(*) when 1 then 'שקילה אחת' else count(*) || ' שקילות' end || ')') as content
    from clients c
    join progress_entries on client_email = c.email and weight > 0 and date between sunday and thursday
    where (c.coaching_end >= sunday or not private.has_period(c)) and not c.is_asked and private.is_coach(c.coach_email)
    group by c.email
    order by c.email
  loop
    begin
      -- Of two parallel runs, only one claims a trainee.
      insert into weigh_in_reports (client_email, week_start) values (report.email, sunday) on conflict do nothing;
      continue when not found and not p_force;
      insert into messages (coach_email, client_email, sender_email, content, is_automatic)
      values (report.coach_email, report.email, report.email, report.content, true);
      sent := sent + 1;
    exception when others then
      failed := failed || format('%s: %s', report.email, sqlerrm);
    end;
  end loop;
end $$;
