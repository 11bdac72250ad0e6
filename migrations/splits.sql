-- What a senior coach and his deputy share. The percentage stands here until it changes; each receipt keeps the
-- one it was issued with, so the past never moves. The views add up what each owes the other, for both alike.

create table if not exists coaching_splits (
  id           bigint generated always as identity primary key,
  client_email text not null,
  senior_email text not null,
  deputy_email text not null,
  deputy_pct   numeric(5,2) not null default 0 check (deputy_pct between 0 and 100),
  collector    text not null default 'senior'          -- who takes the trainee's money
               check (collector in ('senior', 'deputy')),
  active       boolean not null default true,
  created_at   timestamptz not null default now(),
  unique (client_email, deputy_email)
);
create index if not exists idx_splits_senior on coaching_splits (senior_email, active);
create index if not exists idx_splits_deputy on coaching_splits (deputy_email, active);
alter table coaching_splits enable row level security;
call private.people_write('coaching_splits');

drop trigger if exists trg_drop_former_seniors_row on coaching_splits;
create trigger trg_drop_former_seniors_row before insert on coaching_splits
  for each row execute function private.drop_former_seniors_row();

drop policy if exists spl_senior on coaching_splits;
create policy spl_senior on coaching_splits for all to signed_in
  using (senior_email = (select caller_email()) or (select is_admin()))
  with check (
    senior_email = (select caller_email()) and client_email in (select my_trainees()) or (select is_admin()));

drop policy if exists spl_deputy_sel on coaching_splits;
create policy spl_deputy_sel on coaching_splits for select to signed_in using (
  deputy_email = (select caller_email()));

-- Money that has passed between the two. Only the senior records it.
create table if not exists split_settlements (
  id           bigint generated always as identity primary key,
  senior_email text not null,
  deputy_email text not null,
  amount       numeric(10,2) not null check (amount > 0 and amount < 'NaN'),
  direction    text not null check (direction in ('to_deputy', 'to_senior')),
  settled_at   date not null default (now() at time zone 'Asia/Jerusalem')::date,
  note         text,
  created_by   text,
  created_at   timestamptz not null default now()
);
create index if not exists idx_settlements_pair on split_settlements (senior_email, deputy_email);
create index if not exists idx_settlements_deputy on split_settlements (deputy_email);
alter table split_settlements enable row level security;
call private.people_write('split_settlements');

drop policy if exists set_senior on split_settlements;
create policy set_senior on split_settlements for all to signed_in
  using (senior_email = (select caller_email()) or (select is_admin()))
  with check (
    senior_email = (select caller_email()) and ( -- with a deputy of his, or one who has left with money open
      deputy_email in (select deputy_email from coach_deputies where senior_email = caller_email())
      or deputy_email in (select split_deputy_email from receipts where coach_email = caller_email()))
    or (select is_admin()));

drop policy if exists set_deputy_sel on split_settlements;
create policy set_deputy_sel on split_settlements for select to signed_in using (
  deputy_email = (select caller_email()));

-- A deputy may not read receipts. This view shows him these columns of those he has a share in; it runs with its
-- owner's rights and asks itself who is looking.
create or replace view v_split_ledger with (security_barrier) as
select id as receipt_id, receipt_number, client_email, client_name, coach_email as senior_email,
       split_deputy_email as deputy_email, amount, split_pct as pct, split_collector as collector, receipt_date,
       cancelled_at is not null as cancelled,
       round(amount * coalesce(split_pct, 0) / 100, 2) as deputy_share
from receipts
where split_deputy_email is not null
  and (coach_email = (select caller_email()) or split_deputy_email = (select caller_email()) or (select is_admin()));

-- Above 0 the senior owes the deputy, below 0 the deputy owes the senior.
create or replace view v_split_balance with (security_barrier) as
select *, (owed_to_deputy - paid_to_deputy) - (owed_to_senior - paid_to_senior) as net
from (
  select senior_email, deputy_email,
         coalesce(gross, 0) as gross,
         coalesce(receipts_count, 0) as receipts_count,
         coalesce(cancelled_count, 0) as cancelled_count,
         coalesce(owed_to_deputy, 0) as owed_to_deputy,
         coalesce(owed_to_senior, 0) as owed_to_senior,
         coalesce(paid_to_deputy, 0) as paid_to_deputy,
         coalesce(paid_to_senior, 0) as paid_to_senior
  from (
    select senior_email, deputy_email,
           sum(amount) filter (where not cancelled) as gross,
           count(*) filter (where not cancelled) as receipts_count,
           count(*) filter (where cancelled) as cancelled_count,
           sum(deputy_share) filter (where not cancelled and collector = 'senior') as owed_to_deputy,
           sum(amount - deputy_share) filter (where not cancelled and collector = 'deputy') as owed_to_senior
    from v_split_ledger group by senior_email, deputy_email
  ) received
  full join (
    select senior_email, deputy_email,
           sum(amount) filter (where direction = 'to_deputy') as paid_to_deputy,
           sum(amount) filter (where direction = 'to_senior') as paid_to_senior
    from split_settlements
    where senior_email = (select caller_email()) or deputy_email = (select caller_email()) or (select is_admin())
    group by senior_email, deputy_email
  ) settled using (senior_email, deputy_email)
) pair;

-- Written through, the first view would change receipts past all rules.
revoke all on v_split_ledger, v_split_balance from signed_in, server;
grant select on v_split_ledger, v_split_balance to signed_in, server;
