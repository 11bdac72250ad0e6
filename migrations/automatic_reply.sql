-- The automatic reply: a coach who has bought hours of it is given two minutes to answer himself.

create table if not exists autopilot_queue (
  id            bigint generated always as identity primary key,
  coach_email   text not null,
  client_email  text not null,
  message_text  text,
  created_at    timestamptz not null default now(),    -- when the trainee wrote
  process_after timestamptz not null,
  processing    boolean not null default false,        -- a run of the worker holds it
  processed_at  timestamptz,
  skipped       boolean not null default false         -- the coach was quicker
);
create index if not exists idx_autopilot_queue_due on autopilot_queue (process_after) where processed_at is null;
alter table autopilot_queue enable row level security;
call private.people_write('autopilot_queue');

drop policy if exists aq_admin on autopilot_queue;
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
  whatsapp_sent  boolean default false,                -- the coach was told on his phone
  created_at     timestamptz not null default now()
);
create index if not exists idx_autopilot_logs on autopilot_logs (coach_email, created_at desc);
alter table autopilot_logs enable row level security;
call private.people_write('autopilot_logs');

drop policy if exists al_coach_sel on autopilot_logs;
create policy al_coach_sel on autopilot_logs for select to signed_in using (
  coach_email = (select caller_email()));

drop policy if exists al_admin on autopilot_logs;
create policy al_admin on autopilot_logs for all to signed_in using ((select is_admin()));

/* Queues what a trainee asks his coach. Not the weekly weigh-ins, which are sent in his name; not a file
   without a word; and not a coach who is his own trainee: he would answer himself for ever. */
create or replace function fn_autopilot_enqueue() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if new.sender_email = new.client_email and new.client_email <> new.coach_email and not new.is_ai_reply
     and btrim(new.content) <> '' and new.content not like '⚖️ שקילות השבוע — %'
     and exists (select from coaches
                 where email = new.coach_email and autopilot_active and autopilot_until > now()) then
    insert into autopilot_queue (coach_email, client_email, message_text, created_at, process_after)
    values (new.coach_email, new.client_email, new.content, new.created_at,
            greatest(new.created_at, now()) + interval '2 minutes');
  end if;
  return null;
exception when others then
  raise warning 'automatic reply not queued for message %: %', new.id, sqlerrm; -- the message itself goes out
  return null;
end $$;

drop trigger if exists trg_autopilot_enqueue on messages;
create trigger trg_autopilot_enqueue after insert on messages
  for each row execute function fn_autopilot_enqueue();
