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
  failing_since timestamptz
);
create index if not exists idx_autopilot_queue_due on autopilot_queue (process_after) where processed_at is null;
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

/* Queues what a trainee asks their coach. Leaves out
     what the system sends in the trainee's name, such as the weekly weigh-ins
     files without text
     coaches who are their own trainee, because they would answer themselves forever
   People write in several short lines. Lines and files that arrive while the first line waits are added to it, and all
   get one answer. */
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
      and private.needs_no_reply(item);
    update autopilot_queue
    set message_text = concat_ws(E'\n', message_text, said), created_at = new.created_at, process_after = due
    where (coach_email, client_email) = (new.coach_email, new.client_email) and processed_at is null and not processing;
    if not found and words is not null then
      insert into autopilot_queue (coach_email, client_email, message_text, created_at, process_after)
      values (new.coach_email, new.client_email, said, new.created_at, due);
    end if;
  end if;
  return null;
exception when others then
  raise warning 'automatic reply not queued for message %: %', new.id, sqlerrm; -- the message itself is still sent
  return null;
end $$;

create or replace trigger trg_autopilot_enqueue after insert on messages
  for each row execute function fn_autopilot_enqueue();

/* Skips all waiting questions when their coach switches the replies off. */
create or replace procedure private.skip_waiting_replies(new coaches)
language sql security definer set search_path = public, pg_temp as $$
  update autopilot_queue set processed_at = now(), skipped = true, processing = false
  where coach_email = new.email and processed_at is null
$$;

/* Returns whether a question no longer needs an automatic reply: the trainee has another coach, the coach was removed,
   or the coach has written to the trainee since. */
create or replace function private.needs_no_reply(item autopilot_queue) returns boolean
language sql stable set search_path = public, pg_temp as $$
  select not exists (select from clients where (email, coach_email) = (item.client_email, item.coach_email))
    or not private.is_coach(item.coach_email)
    or exists (select from messages
               where (client_email, coach_email, sender_email) = (item.client_email, item.coach_email, item.coach_email)
                 and not is_automatic and created_at > item.created_at)
$$;

/* Claims the questions that are due, so that parallel runs get different ones. Also returns questions that an
   interrupted run has held for ten minutes. Questions that need no reply come back as skipped, and are done. */
create or replace function claim_replies() returns setof autopilot_queue
language sql security definer set search_path = public, pg_temp as $$
  with due as (
    select id, private.needs_no_reply(item) as needless from autopilot_queue item
    where processed_at is null and process_after <= now()
      and (not processing or coalesce(claimed_at, process_after) < now() - interval '10 minutes')
    for no key update skip locked
  )
  update autopilot_queue item set
    claimed_at = now(), processing = not needless, skipped = needless, processed_at = case when needless then now() end
  from due where item.id = due.id
  returning item.*
$$;

/* Tells the coach in the bell that a trainee's question needs the coach's own answer. `kind`: urgent_question or question. */
create or replace function private.tell_of_question(item autopilot_queue, kind text) returns void
language sql as $$
  insert into coach_notifications (coach_email, client_email, client_name, data)
  select item.coach_email, email, private.shown_name(name, email),
         jsonb_build_object('kind', kind, 'text', left(item.message_text, 200))
  from clients where email = item.client_email
$$;

/* Stores a reply in the coach's name, with its rows in the credit ledger and the log. If the question is left to the
   coach, `p_notice` is the kind of notice in the bell. Returns the id of the log row. Returns null and stores nothing if
   the question was answered, skipped or switched off in the meantime. */
create or replace function store_reply(
  p_item bigint, p_reply text, p_model text, p_input_tokens int, p_output_tokens int, p_billed int, p_notice text
) returns bigint
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  item   autopilot_queue;
  log_id bigint;
begin
  select * into item from autopilot_queue where id = p_item and processed_at is null for update;
  if not found then return null; end if;
  if private.needs_no_reply(item) then
    update autopilot_queue set processed_at = now(), skipped = true, processing = false where id = p_item;
    return null;
  end if;

  insert into messages (coach_email, client_email, sender_email, content, is_automatic, is_ai_reply, tokens_used)
  values (item.coach_email, item.client_email, item.coach_email, p_reply, true, true, p_billed);
  insert into token_usage (coach_email, amount, kind, label, balance_after)
  select item.coach_email, 0, 'autopilot',
         format('תשובה ל-%s (%s טוקני AI · כלול במנוי)', private.shown_name(name, email), p_billed),
         (select balance from coach_tokens where coach_email = item.coach_email)
  from clients where email = item.client_email;
  insert into autopilot_logs
    (coach_email, client_email, client_message, ai_response, model, input_tokens, output_tokens, total_tokens,
     tokens_billed, escalated)
  values (item.coach_email, item.client_email, item.message_text, p_reply, p_model, p_input_tokens, p_output_tokens,
          p_input_tokens + p_output_tokens, p_billed, coalesce(p_notice = 'urgent_question', false))
  returning id into log_id;
  if p_notice is not null then perform private.tell_of_question(item, p_notice); end if;
  update autopilot_queue set processed_at = now(), processing = false where id = p_item;
  return log_id;
end $$;

/* Releases a question whose reply failed, so that the next run tries again. Returns true if it has been failing for an
   hour. The question is then done, and the caller must tell the coach. */
create or replace function release_reply(p_item bigint) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  item        autopilot_queue;
  needs_reply boolean;
begin
  select * into item from autopilot_queue where id = p_item;
  perform private.hold_thread_queue(item.coach_email, item.client_email);
  select * into item from autopilot_queue where id = p_item and processed_at is null for update;
  if not found then return false; end if;
  needs_reply := not private.needs_no_reply(item);
  if not needs_reply or item.failing_since < now() - interval '1 hour' then
    update autopilot_queue set processed_at = now(), skipped = true, processing = false where id = p_item;
    if needs_reply then perform private.tell_of_question(item, 'urgent_question'); end if;
    return needs_reply;
  end if;

  item.failing_since := coalesce(item.failing_since, now());
  -- What the trainee wrote in the meantime waits in a row of its own. Joins both into one question again.
  update autopilot_queue set message_text = concat_ws(E'\n', item.message_text, message_text),
    failing_since = item.failing_since
  where (coach_email, client_email) = (item.coach_email, item.client_email) and processed_at is null and not processing
    and id <> p_item;
  if found then
    delete from autopilot_queue where id = p_item;
  else
    update autopilot_queue set processing = false, failing_since = item.failing_since where id = p_item;
  end if;
  return false;
end $$;

grant execute on function claim_replies(), release_reply(bigint),
  store_reply(bigint, text, text, int, int, int, text) to server;
