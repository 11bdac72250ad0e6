-- A trainee's running account with his coach, one row a movement. He owes the approved charges less the
-- approved payments; a payment that he reports himself waits for the coach.

create table if not exists client_debt_transactions (
  id           bigint generated always as identity primary key,
  client_email text not null references clients (email) on update cascade on delete cascade,
  coach_email  text not null,
  type         text not null check (type in ('charge', 'payment')),
  status       text not null default 'approved' check (status in ('approved', 'pending', 'rejected')),
  category     text,                                   -- of a charge; of a payment: how it was paid
  amount       numeric(12,2) not null check (amount >= 0 and amount < 'NaN'), -- 0: a free month
  description  text,
  note         text,
  txn_date     date not null default (now() at time zone 'Asia/Jerusalem')::date,
  created_by   text,                                   -- a name or an address; of a renewal: "חידוש אוטומטי"
  created_at   timestamptz not null default now()
);
create index if not exists idx_debts_client on client_debt_transactions (client_email);
create index if not exists idx_debts_coach on client_debt_transactions (coach_email);
alter table client_debt_transactions enable row level security;
call private.people_write('client_debt_transactions');

drop policy if exists debt_own_sel on client_debt_transactions;
create policy debt_own_sel on client_debt_transactions for select to signed_in using (
  client_email = (select caller_email()));

drop policy if exists debt_claim_ins on client_debt_transactions;
create policy debt_claim_ins on client_debt_transactions for insert to signed_in with check (
  client_email = (select caller_email()) and coach_email = (select my_coach())
  and type = 'payment' and status = 'pending');

drop policy if exists debt_coach on client_debt_transactions;
create policy debt_coach on client_debt_transactions for all to signed_in
  using (coach_email = (select caller_email()) or (select is_admin()))
  with check (
    coach_email = (select caller_email()) and client_email in (select my_trainees()) or (select is_admin()));
