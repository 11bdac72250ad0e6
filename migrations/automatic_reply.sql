-- Automatic replies. For coaches who have bought hours of them, an AI answers trainees after two minutes, unless the
-- coach answers first.

create table if not exists autopilot_queue (
  id            bigint generated always as identity primary key,
  coach_email   text not null,
  client_email  text not null,
  message_text  text,
  created_at    timestamptz not null default now(),    -- when the trainee last wrote
  process_after timestamptz not null,
  processing    boolean not null default false,        -- a run of the worker is answering it
  processed_at  timestamptz,
  skipped       boolean not null default false,        -- needs no answer any more, as when the coach was quicker
  claimed_at    timestamptz,
  failing_since timestamptz,
  asked_at      timestamptz not null default now(),    -- when the trainee wrote the first line
  told_at       timestamptz                            -- when the coach was alarmed because the AI can't answer
);
create index if not exists idx_autopilot_queue_due on autopilot_queue (process_after) where processed_at is null;
-- Whether the worker has looked for cries for help since the last line was added.
alter table autopilot_queue add column if not exists is_searched boolean not null default false;
call private.people_write('autopilot_queue');

create policy aq_admin on autopilot_queue for all to signed_in using ((select is_admin()));

create table if not exists autopilot_logs (
  id             bigint generated always as identity primary key,
  coach_email    text not null,
  client_email   text not null,
  client_message text,
  ai_response    text,
  model          text,
  input_tokens   int,
  output_tokens  int,
  total_tokens   int,
  tokens_billed  int,
  escalated      boolean default false,
  whatsapp_sent  boolean default false,                -- the coach was notified on their phone
  created_at     timestamptz not null default now()
);
create index if not exists idx_autopilot_logs on autopilot_logs (coach_email, created_at desc);
call private.people_write('autopilot_logs');

create policy al_coach_sel on autopilot_logs for select to signed_in using (
  coach_email = (select as_coach()));

create policy al_admin on autopilot_logs for all to signed_in using ((select is_admin()));

/* Buys hours in which an AI answers the coach's trainees. The price is per hour, plus a fee for the purchase. They are
   added to the time left, even if the coach had switched the replies off. */
create or replace function buy_autopilot_hours(p_hours int) returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me     constant text := private.must_be_signed_in();
  prices constant json := amounts() -> 'automaticReply';
  charge json;
  ends   timestamptz;
begin
  if not private.has_wallet(me) then raise exception 'אין ארנק לחשבון הזה'; end if;
  if coalesce(p_hours, 0) < 1 then raise exception 'הזן מספר שעות תקין'; end if;
  if p_hours > (prices ->> 'mostHours')::int then raise exception 'מקסימום 720 שעות (30 יום) בכל רכישה'; end if;

  charge := spend_tokens(p_hours * (prices ->> 'perHour')::int + (prices ->> 'activation')::int,
                         format('מנוי מאמן אוטומטי — %s שעות', p_hours), 'subscription');
  if not (charge ->> 'ok')::boolean then return charge; end if;
  update coaches
  set autopilot_active = true, autopilot_plan = p_hours || 'h',
      autopilot_until = greatest(autopilot_until, now()) + make_interval(hours => p_hours)
  where email = me
  returning autopilot_until into ends;
  return json_build_object('ok', true, 'balance', charge -> 'balance', 'until', ends);
end $$;
grant execute on function buy_autopilot_hours(int) to signed_in;

/* Locks a thread's queue. Everything that changes the waiting questions of a thread takes this lock first. */
create or replace function private.hold_thread_queue(p_coach text, p_client text) returns void
language sql as
$$ select pg_advisory_xact_lock(hashtextextended(concat_ws(' ', 'automatic reply', p_coach, p_client), 0)) $$;

/* Returns whether two texts can be joined in one column (see private.longest). */
create or replace function private.fit_together(a text, b text) returns boolean
language plpgsql stable as
$$ begin return octet_length(a) + octet_length(b) < private.longest('message_text', 'text'); end $$;

/* Queues what a trainee asks their coach. Leaves out
     what the system sends in the trainee's name, such as the weekly weigh-ins
     files without text
     coaches who are their own trainee, because they would answer themselves forever
   People write in several short lines. Lines and files that arrive while the first line waits are added to it, and all
   get one answer, five minutes after the first line at the latest. Only what would become too long begins a new question. */
create or replace function fn_autopilot_enqueue() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  words constant text := nullif(btrim(new.content), '');
  said  constant text := concat_ws(' ', words, case
    when new.file_url is null then null
    when new.file_name ~* 'voice|audio|הקלטה' then '[הודעה קולית]'
    else '[קובץ]' end);
  due   constant timestamptz := greatest(new.created_at, now()) + interval '2 minutes';
begin
  if new.sender_email = new.client_email and new.client_email <> new.coach_email and not new.is_automatic
     and said <> ''
     and exists (select from coaches
                 where email = new.coach_email and autopilot_active and autopilot_until > now()) then
    perform private.hold_thread_queue(new.coach_email, new.client_email);
    -- Closes questions that the coach has already answered. The new line responds to that answer, not to the old
    -- question.
    update autopilot_queue item set processed_at = now(), skipped = true
    where (coach_email, client_email) = (new.coach_email, new.client_email) and processed_at is null and not processing
      and private.is_answered(item);
    -- An alarm told the coach only of the lines until then.
    update autopilot_queue
    set message_text = concat_ws(E'\n', message_text, said), created_at = new.created_at,
      process_after = least(due, asked_at + interval '5 minutes'),
      failing_since = case when told_at is null then failing_since end, told_at = null, is_searched = false
    where id = (
        select max(id) from autopilot_queue
        where (coach_email, client_email) = (new.coach_email, new.client_email) and processed_at is null and not processing
          and not skipped)
      and private.fit_together(message_text, said);
    if not found and words is not null then
      insert into autopilot_queue (coach_email, client_email, message_text, created_at, asked_at, process_after)
      values (new.coach_email, new.client_email, said, new.created_at, new.created_at, due);
    end if;
  end if;
  return null;
exception when others then
  raise warning 'automatic reply not queued for message %: %', new.id, sqlerrm; -- the message itself is still sent
  return null;
end $$;

create or replace trigger trg_autopilot_enqueue after insert on messages
  for each row execute function fn_autopilot_enqueue();

/* Skips all waiting questions when their coach switches the replies off. They stay open until the worker has looked for
   cries for help among them. */
create or replace procedure private.skip_waiting_replies(new coaches)
language sql security definer set search_path = public, pg_temp as $$
  update autopilot_queue set skipped = true where coach_email = new.email and processed_at is null
$$;

/* Returns whether the coach has written to the trainee since the question. Reminders, reports and other messages that a
   button words answer nothing. */
create or replace function private.is_answered(item autopilot_queue) returns boolean
language sql stable set search_path = public, pg_temp as $$
  select exists (select from messages
                 where (client_email, coach_email, sender_email) = (item.client_email, item.coach_email, item.coach_email)
                   and not is_automatic and created_at > item.created_at)
$$;

/* Returns whether a question gets no reply in this coach's name any more: the coach has switched the replies off or was
   removed, or the trainee has another coach. */
create or replace function private.is_over(item autopilot_queue) returns boolean
language sql stable set search_path = public, pg_temp as $$
  select item.skipped or not private.is_coach(item.coach_email)
    or not exists (select from clients where (email, coach_email) = (item.client_email, item.coach_email))
$$;

/* Returns waiting questions with lines in which nobody has looked for cries for help, some at a time. Each line is returned
   once, together with those that it follows. The shortest come first: a flood of long texts must not hold up a cry. */
create or replace function unsearched_questions() returns table (id bigint, message_text text)
language sql security definer set search_path = public, pg_temp as $$
  with next as (
    select item.id from autopilot_queue item where processed_at is null and not is_searched
    order by octet_length(message_text), item.id limit 20 for no key update skip locked
  )
  update autopilot_queue item set is_searched = true from next where item.id = next.id
  returning item.id, item.message_text
$$;

/*
 * Claims the questions that are due, and those in `p_dangerous`, which don't wait. Parallel runs get different ones. Also
 * returns questions that an interrupted run has held for ten minutes. `state` is
 *   reply     the AI answers
 *   late      asked more than an hour ago, or the bought hours have ended: left to the coach
 *   over      see private.is_over. The worker still looks for cries for help
 *   answered  by the coach. The question is done; the others are held until store_reply, leave_reply or release_reply
 * `is_told`: the coach was alarmed already, because the AI couldn't answer.
 * Returns some at a time, the dangerous ones first: hundreds of long texts in one answer would hold up the server. `p_known` are
 * those that this run has already got.
 */
drop function if exists claim_replies(bigint[]);
create or replace function claim_replies(p_dangerous bigint[] default '{}', p_known bigint[] default '{}')
returns table (id bigint, coach_email text, client_email text, message_text text, state text, is_told boolean)
language sql security definer set search_path = public, pg_temp as $$
  with due as (
    select item.id, case
      when private.is_answered(item) then 'answered'
      when private.is_over(item) then 'over'
      when item.created_at < now() - interval '1 hour'
        or coalesce(autopilot_until < now() - interval '10 minutes', true) then 'late'
      else 'reply' end as state
    from autopilot_queue item left join coaches on email = item.coach_email
    where processed_at is null and (process_after <= now() or item.skipped or item.id = any (p_dangerous))
      and (not processing or coalesce(claimed_at, process_after) < now() - interval '10 minutes')
      and item.id <> all (p_known)
    order by item.id = any (p_dangerous) desc, process_after, item.id limit 20
    for no key update of item skip locked
  )
  update autopilot_queue item set
    claimed_at = now(), processing = state <> 'answered', skipped = item.skipped or state = 'answered',
    processed_at = case state when 'answered' then now() end
  from due where item.id = due.id
  returning item.id, item.coach_email, item.client_email, item.message_text, state, told_at is not null
$$;

drop function if exists private.tell_of_question(autopilot_queue, text, text);
/* Tells in the bell that a trainee's question needs a person's answer, and returns who was told: the trainee's coach, or
   the platform's owner if nobody coaches them. `kind`: urgent_question, concern or question. `p_text`: what to show
   of the question. `p_more`: further details. */
create or replace function private.tell_of_question(
  item autopilot_queue, kind text, p_text text default null, p_more jsonb default '{}'
) returns text
language sql as $$
  insert into coach_notifications (coach_email, client_email, client_name, is_open, data)
  select coalesce(
      (select c.coach_email from clients c
       where c.email = item.client_email and not c.is_asked and private.is_coach(c.coach_email)),
      (select lower(admin_email) from private.settings)),
    item.client_email, private.shown_name((select name from clients where email = item.client_email), item.client_email),
    case when kind <> 'question' then true end,
    jsonb_build_object('kind', kind, 'text', left(coalesce(p_text, item.message_text), 200)) || p_more
  returning coach_email
$$;

/* Stores a reply in the coach's name, with its rows in the credit ledger and the log. If the question is left to the
   coach, `p_notice` is the kind of notice in the bell, and `p_text` what it shows of the question. Returns the id of the log
   row. Returns null and stores nothing if the question was closed in the meantime, or is over: that one stays held. */
create or replace function store_reply(
  p_item bigint, p_reply text, p_model text, p_input_tokens int, p_output_tokens int, p_billed int, p_notice text,
  p_text text default null
) returns bigint
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  item   autopilot_queue;
  log_id bigint;
begin
  select * into item from autopilot_queue where id = p_item and processed_at is null for update;
  if not found then return null; end if;
  if private.is_answered(item) then
    update autopilot_queue set processed_at = now(), skipped = true, processing = false where id = p_item;
    return null;
  end if;
  if private.is_over(item) then return null; end if;

  insert into messages (coach_email, client_email, sender_email, content, is_automatic, is_ai_reply, tokens_used)
  values (item.coach_email, item.client_email, item.coach_email, p_reply, true, true, p_billed);
  insert into token_usage (coach_email, amount, kind, label, balance_after)
  select item.coach_email, 0, 'autopilot',
         format('תשובה ל-%s (%s טוקני AI · כלול במנוי)', left(private.shown_name(name, email), 100), p_billed),
         (select balance from coach_tokens where coach_email = item.coach_email)
  from clients where email = item.client_email;
  insert into autopilot_logs
    (coach_email, client_email, client_message, ai_response, model, input_tokens, output_tokens, total_tokens,
     tokens_billed, escalated)
  values (item.coach_email, item.client_email, item.message_text, p_reply, p_model, p_input_tokens, p_output_tokens,
          p_input_tokens + p_output_tokens, p_billed, coalesce(p_notice <> 'question', false))
  returning id into log_id;
  if p_notice is distinct from 'urgent_question' then -- the alarms that release_reply raised were none
    update coach_notifications set is_open = false
    where (coach_email, client_email) = (item.coach_email, item.client_email) and is_open
      and created_at > item.asked_at and data ? 'is_unclear';
  end if;
  if p_notice <> 'urgent_question' or item.told_at is null and p_notice is not null then
    perform private.tell_of_question(item, p_notice, p_text);
  end if;
  update autopilot_queue set processed_at = now(), processing = false where id = p_item;
  return log_id;
end $$;

/* Closes a question without a reply. `p_notice` and `p_text` are as in store_reply. Returns who was told, or null if nobody
   was: the coach has answered or was told before, or the question was closed already. */
create or replace function leave_reply(p_item bigint, p_notice text default null, p_text text default null) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  item autopilot_queue;
begin
  update autopilot_queue set processed_at = now(), skipped = true, processing = false
  where id = p_item and processed_at is null returning * into item;
  if not found or p_notice is null or item.told_at is not null or private.is_answered(item) then return null; end if;
  return private.tell_of_question(item, p_notice, p_text);
end $$;

/* Releases a question whose reply failed, so that the next run tries again. After five minutes of failures the coach is
   alarmed, once for each question. After an hour the question is done. Returns the coach whose phone must ring now. */
create or replace function release_reply(p_item bigint, p_text text default null) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  item autopilot_queue;
  told text;
begin
  select * into item from autopilot_queue where id = p_item;
  perform private.hold_thread_queue(item.coach_email, item.client_email);
  select * into item from autopilot_queue where id = p_item and processed_at is null for update;
  if not found then return null; end if;
  if private.is_answered(item) then
    update autopilot_queue set processed_at = now(), skipped = true, processing = false where id = p_item;
    return null;
  elsif private.is_over(item) then -- the next run looks at it again
    update autopilot_queue set processing = false where id = p_item;
    return null;
  end if;

  item.failing_since := coalesce(item.failing_since, now());
  if item.told_at is null and item.failing_since <= now() - interval '5 minutes' then
    told := private.tell_of_question(item, 'urgent_question', p_text, '{"is_unclear": true}');
    item.told_at := now();
  end if;
  if item.failing_since <= now() - interval '1 hour' then
    update autopilot_queue set processed_at = now(), skipped = true, processing = false, told_at = item.told_at
    where id = p_item;
    return told;
  end if;
  -- What the trainee wrote in the meantime waits in a row of its own. Joins both into one question again. The coach wasn't
  -- told of the later lines.
  update autopilot_queue set message_text = concat_ws(E'\n', item.message_text, message_text), asked_at = item.asked_at,
    failing_since = case when item.told_at is null then item.failing_since else now() end, is_searched = false
  where id = (
      select min(id) from autopilot_queue
      where (coach_email, client_email) = (item.coach_email, item.client_email) and processed_at is null and not processing
        and not skipped and id <> p_item)
    and private.fit_together(item.message_text, message_text);
  if found then
    delete from autopilot_queue where id = p_item;
  else
    update autopilot_queue set processing = false, failing_since = item.failing_since, told_at = item.told_at
    where id = p_item;
  end if;
  return told;
end $$;

grant execute on function unsearched_questions(), claim_replies(bigint[], bigint[]), release_reply(bigint, text),
  leave_reply(bigint, text, text), store_reply(bigint, text, text, int, int, int, text, text) to server;
