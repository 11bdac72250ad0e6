-- A trainee's account with their coach, one row per charge or payment. The trainee owes the approved charges minus the
-- approved payments. Payments that the trainee reports wait for the coach's approval.

create table if not exists client_debt_transactions (
  id           bigint generated always as identity primary key,
  client_email text not null references clients (email) on update cascade on delete cascade,
  coach_email  text not null,
  type         text not null check (type in ('charge', 'payment')),
  status       text not null default 'approved' check (status in ('approved', 'pending', 'rejected')),
  category     text,                                   -- of a charge; for a payment: how it was paid
  amount       numeric(12,2) not null check (amount >= 0 and amount < 'NaN'), -- 0: a free month
  description  text,
  note         text,
  txn_date     date not null default (now() at time zone 'Asia/Jerusalem')::date,
  created_by   text,                                   -- a name or an address, to be read by people
  -- What wrote the row: an automatic renewal, a month that was paid and that nobody had charged, or a write-off of the debt.
  -- The charge for a written-off debt that is paid after all has the same origin. Null: a person.
  origin       text check (origin in ('renewal', 'month', 'write_off')),
  created_at   timestamptz not null default now(),
  -- For a payment: its receipt. For a charge: the cancelled receipt that it offsets.
  receipt_id   bigint,
  -- Whether the row was written together with its receipt. Other payments existed before their receipt.
  by_receipt   boolean not null default false,
  -- Of a charge: the months that it asks for. Empty: it waits for the next period. Null: it is for something else.
  -- Of a payment: the months that it has paid. Empty: it is for other things. If it arrives with null, the rules in
  -- paid_months.sql decide.
  for_months   bigint[],
  -- Of a charge: the payment without which nobody would owe it. The charge is deleted with that payment.
  with_payment bigint references client_debt_transactions on delete cascade,
  is_reported  boolean not null default false,         -- the trainee has reported this payment
  written_off  bigint,                                 -- of a charge: the payment that wrote off what was owed of it
  hidden_months bigint[]                               -- the months for which a waiting charge asked until they were hidden
);
create index if not exists idx_debts_client on client_debt_transactions (client_email);
create index if not exists idx_debts_coach on client_debt_transactions (coach_email);
create index if not exists idx_debts_receipt on client_debt_transactions (receipt_id) where receipt_id is not null;
create index if not exists idx_debts_with_payment on client_debt_transactions (with_payment) where with_payment is not null;
call private.people_write('client_debt_transactions', a_day => 3000, but => '
  receipt_id, by_receipt, origin, with_payment, is_reported, written_off, hidden_months');
revoke update on client_debt_transactions from signed_in; -- months and receipts depend on these rows

/* A cancelled receipt leaves a payment and a charge that offsets it. Deletes both together, because one without the
   other would change what the trainee owes. */
create or replace function private.delete_answer() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  other client_debt_transactions;
begin
  delete from client_debt_transactions where receipt_id = old.receipt_id and by_receipt returning * into other;
  if other.type = 'payment' then
    perform private.reopen(other.client_email, other.coach_email, other.for_months);
  end if;
  return null;
end $$;

create or replace trigger trg_delete_answer after delete on client_debt_transactions
  for each row when (old.by_receipt) execute function private.delete_answer();

create policy debt_own_sel on client_debt_transactions for select to signed_in using (
  client_email = (select caller_email()));

-- A payment can't be reported to a coach who was removed, because nobody could decide it.
create policy debt_claim_ins on client_debt_transactions for insert to signed_in with check (
  client_email = (select caller_email()) and coach_email = (select my_working_coach())
  and type = 'payment' and status = 'pending' and for_months is null);

create or replace function private.mark_as_reported() returns trigger language plpgsql as
$$ begin new.is_reported := true; return new; end $$;

create or replace trigger trg_mark_as_reported before insert on client_debt_transactions
  for each row when (new.status = 'pending') execute function private.mark_as_reported();

/* Notifies the coach of a payment that a trainee reports. Done here, because the trainee's page may close before it could
   send the notification. */
create or replace function private.tell_of_claim() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into coach_notifications (coach_email, client_email, client_name, data)
  select new.coach_email, email, private.shown_name(name, email), jsonb_build_object(
    'kind', 'payment_claim', 'payment_id', new.id, 'amount', new.amount, 'method', left(new.category, 100),
    'note', left(new.note, 1000))
  from clients where email = new.client_email;
  return null;
end $$;

create or replace trigger trg_tell_of_claim after insert on client_debt_transactions
  for each row when (current_user = 'signed_in' and new.client_email = caller_email() and new.status = 'pending')
  execute function private.tell_of_claim();

create policy debt_coach on client_debt_transactions for all to signed_in
  using (coach_email = (select as_coach()) or (select is_admin()))
  with check (
    coach_email = (select caller_email()) and client_email in (select my_trainees()) and status = 'approved'
    or (select is_admin()));

/* Returns the caller's name, or their address. */
create or replace function private.coach_name() returns text
language sql stable as $$
  select coalesce((select nullif(btrim(name), '') from coaches where email = caller_email()), caller_email())
$$;

/* Charges what a payment is for, if nobody has done so before. `p_charge_as`: `new`, or `written_off` for a debt that was
   written off. */
create or replace function private.charge_with_payment(p_payment bigint, p_charge_as text, p_description text) returns void
language sql as $$
  insert into client_debt_transactions
    (client_email, coach_email, type, origin, written_off, category, amount, description, txn_date, created_by, with_payment)
  select client_email, coach_email, 'charge', case p_charge_as when 'written_off' then 'write_off' end,
    case p_charge_as when 'written_off' then (
      select max(id) from client_debt_transactions w
      where (w.client_email, w.coach_email, type, origin) = (p.client_email, p.coach_email, 'payment', 'write_off')) end,
    case p_charge_as when 'written_off' then 'חוב שאופס' else 'אחר' end,
    amount, p_description, txn_date, private.coach_name(), id
  from client_debt_transactions p where id = p_payment
$$;

/* Records a payment. `p_for_months` names the months that it is for; empty means other debts, and null what is open.
   `p_charge_as`: it is for something that nobody has charged, which is then charged too (private.charge_with_payment).
   Returns the payment with the months that it paid. */
create or replace function add_payment(
  p_client text, p_amount numeric, p_method text default null, p_date date default null, p_note text default null,
  p_for_months bigint[] default null, p_charge_as text default null
) returns client_debt_transactions
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  coach text;
  added bigint;
begin
  perform private.must_be_coach_of(p_client);
  if coalesce(round(p_amount, 2), 0) <= 0 then raise exception 'יש להזין סכום תקין'; end if;
  select coalesce(nullif(coach_email, ''), caller_email()) into coach from clients where email = p_client for no key update;
  insert into client_debt_transactions
    (client_email, coach_email, type, category, amount, note, txn_date, created_by, for_months)
  values (p_client, coach, 'payment', p_method, p_amount, p_note, coalesce(p_date, current_date), private.coach_name(),
          case when p_charge_as is null then p_for_months else '{}' end)
  returning id into added;
  if p_charge_as is not null then perform private.charge_with_payment(added, p_charge_as, p_note); end if;
  return (select d from client_debt_transactions d where id = added);
end $$;

/* Approves or rejects a payment that a trainee reported. Only the coach to whom it was reported may do this, even if the
   trainee has another coach by now. `p_for_months` is that of add_payment. Returns the payment as decided, or null if it
   isn't the caller's. */
create or replace function decide_claim(p_id bigint, p_status text, p_for_months bigint[] default null)
returns client_debt_transactions
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  claim client_debt_transactions;
begin
  perform private.must_be_signed_in();
  if p_status is null or p_status not in ('approved', 'rejected') then raise exception 'החלטה לא מוכרת'; end if;
  select * into claim from client_debt_transactions
  where id = p_id and type = 'payment' and (coach_email = as_coach() or is_admin());
  if not found then return null; end if;
  perform from clients where email = claim.client_email for no key update; -- another device may be deciding
  update client_debt_transactions set status = p_status, for_months = p_for_months where id = p_id and status = 'pending';
  return (select d from client_debt_transactions d where id = p_id);
end $$;

/* Returns a sum, or 0 if it is less than a shekel. */
create or replace function private.unless_small(p_sum numeric) returns numeric
language sql immutable as $$ select case when abs(p_sum) < 1 then 0 else p_sum end $$;

/* Returns what is open between the caller and their former trainees: what these owe, and payments that
   wait for approval. */
create or replace function former_debts() returns table (
  client_email text, client_name text, balance numeric, pending numeric
)
language sql stable security definer set search_path = public, pg_temp as $$
  select c.email, private.shown_name(c.name, c.email), open.balance, open.pending
  from (
    select client_email,
      coalesce(sum(case type when 'charge' then amount else -amount end) filter (where status = 'approved'), 0) as balance,
      coalesce(sum(amount) filter (where status = 'pending'), 0) as pending
    from client_debt_transactions where coach_email = as_coach() group by client_email
  ) open join clients c on c.email = open.client_email
  where c.coach_email is distinct from as_coach() and (private.unless_small(open.balance) > 0 or open.pending > 0)
  order by 2, 1
$$;

/* Records a payment by a former trainee, whose debt is still the one that the caller was shown. */
create or replace function settle_former_debt(p_client text, p_amount numeric, p_shown numeric) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  if coalesce(round(p_amount, 2), 0) <= 0 then raise exception 'יש להזין סכום תקין'; end if;
  perform from clients
  where email = (select client_email from former_debts() where client_email = p_client) for no key update;
  perform private.must_be_shown((select balance from former_debts() where client_email = p_client), coalesce(p_shown, 0));
  insert into client_debt_transactions (client_email, coach_email, type, amount, created_by, for_months)
  values (p_client, me, 'payment', round(p_amount, 2), private.coach_name(), '{}');
end $$;
grant execute on function add_payment(text, numeric, text, date, text, bigint[], text),
  decide_claim(bigint, text, bigint[]), former_debts(), settle_former_debt(text, numeric, numeric) to signed_in;
