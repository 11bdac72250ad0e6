-- What coaches do in the panel: the owner's audit trail, and what they asked the panel's assistant.

-- A coach writes his own trail and never reads it.
create table if not exists coach_activity (
  id          bigint generated always as identity primary key,
  coach_email text not null,
  coach_role  text,
  event       text not null,
  severity    text not null default 'info',            -- info, warn, alert
  meta        jsonb default '{}',
  session_id  text,                                    -- the browser's own random id
  ua          text,                                    -- its name, the first 200 characters
  created_at  timestamptz not null default now()
);
create index if not exists idx_ca_coach_time on coach_activity (coach_email, created_at desc);
create index if not exists idx_ca_sev on coach_activity (severity, created_at desc) where severity <> 'info';
alter table coach_activity enable row level security;
call private.people_write('coach_activity');

drop policy if exists caa_ins on coach_activity;
create policy caa_ins on coach_activity for insert to signed_in with check (coach_email = (select caller_email()));

drop policy if exists caa_admin_sel on coach_activity;
create policy caa_admin_sel on coach_activity for select to signed_in using ((select is_admin()));

create table if not exists assistant_log (
  id          bigint generated always as identity primary key,
  coach_email text not null,
  query       text not null,
  answer      text,
  action      text,                                    -- empty, reminder, freeze, unfreeze
  channel     text not null default 'panel',           -- panel, whatsapp, telegram
  created_at  timestamptz not null default now()
);
create index if not exists idx_assistant_log on assistant_log (coach_email, created_at desc);
alter table assistant_log enable row level security;
call private.people_write('assistant_log');

drop policy if exists al_all on assistant_log;
create policy al_all on assistant_log for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));
