-- Receipts. They are never changed: a wrong one is cancelled and stays on record. A receipt keeps the coach's business
-- details and the deputy's share as they were on its day. Pages can only read receipts: the procedures below write them,
-- each together with its row in the trainee's account.

create table if not exists receipts (
  id                 bigint generated always as identity primary key, -- shared by the receipts of all coaches
  receipt_number     text not null,                    -- R-2026-0042
  coach_email        text not null,
  client_email       text not null,
  client_name        text,
  amount             numeric(12,2) not null check (amount >= 0 and amount < 'NaN'),
  description        text,
  payment_method     text,
  notes              text,
  receipt_date       date not null,
  coach_name         text,
  coach_logo_url     text,
  created_at         timestamptz not null default now(),

  business_name      text,
  biz_number         text,
  biz_type           text,                             -- exempt, licensed
  biz_address        text,
  biz_phone          text,
  vat_rate           numeric(5,2),                     -- for a licensed dealer

  split_deputy_email text,
  split_pct          numeric(5,2),
  split_collector    text,                             -- senior, deputy: who collected the money

  cancelled_at       timestamptz,
  cancelled_reason   text,
  unique (coach_email, receipt_number)
);
create index if not exists idx_receipts_client on receipts (client_email);
create index if not exists idx_receipts_coach on receipts (coach_email, id);
create index if not exists idx_receipts_number on receipts (coach_email, (substring(receipt_number from '\d+$')::bigint));
create index if not exists idx_receipts_split on receipts (split_deputy_email) where split_deputy_email is not null;
create index if not exists idx_receipts_senior on receipts (coach_email) where split_deputy_email is not null;

create policy rcp_sel on receipts for select to signed_in using (
  client_email = (select caller_email()) or coach_email = (select caller_email()) or (select is_admin()));

-- What is kept of each receipt that is deleted with its trainee's account. Its number must not be given out again, and the
-- sums between senior coach and deputy (splits.sql) must not change.
create table if not exists private.deleted_receipts (
  receipt_id   bigint not null,
  senior_email text not null,
  deputy_email text,
  amount       numeric not null,
  pct          numeric,
  state        text                                    -- who collected the money (senior, deputy), or: cancelled
);
create index if not exists idx_deleted_receipts on private.deleted_receipts (senior_email, receipt_id);
-- The 42 in R-2026-0042. Up to version 1.1.0, it was one more than the highest id among the coach's earlier receipts.
alter table private.deleted_receipts add column if not exists number bigint;
update private.deleted_receipts gone set number = 1 + greatest(0,
  (select max(id) from receipts where coach_email = senior_email and id < gone.receipt_id),
  (select max(receipt_id) from private.deleted_receipts other
   where other.senior_email = gone.senior_email and other.receipt_id < gone.receipt_id))
where number is null;

-- The deputy's share in each payment on the day when it was recorded. A receipt that is issued later carries this one.
create table if not exists private.payment_shares (
  payment_id   bigint primary key,
  deputy_email text not null,
  pct          numeric(5,2) not null,
  collector    text not null
);

create or replace function private.keep_payment_share() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if tg_op = 'DELETE' then
    delete from private.payment_shares where payment_id = old.id;
  elsif new.type = 'payment' and new.origin is null and not new.by_receipt then
    insert into private.payment_shares
    select new.id, deputy_email, deputy_pct, collector from private.split_on_receipts(new.client_email, new.coach_email);
  end if;
  return null;
end $$;

create or replace trigger trg_keep_payment_share after insert or delete on client_debt_transactions
  for each row execute function private.keep_payment_share();

/* Writes a receipt and its payment, unless it is for existing ones (`p_payments`). `p_for_months` is what the payment is
   for, as in the trainee's account. The caller provides the trainee, the amount and the description. The number, the coach's
   details and the deputy's share are filled in here. */
create or replace function private.write_receipt(
  r receipts, p_by text default null, p_payments bigint[] default null, p_for_months bigint[] default null
) returns receipts
language plpgsql as $$
declare
  coach  coaches; -- none if a self-serve trainee pays the platform's owner
  number text;
  total  numeric;                                      -- of the existing payments
  places bigint;
begin
  perform pg_advisory_xact_lock(hashtextextended('receipts of ' || r.coach_email, 0)); -- or two could get the same number
  select 1 + greatest(0, max(substring(receipt_number from '\d+$')::bigint),
                      (select max(gone.number) from private.deleted_receipts gone where senior_email = r.coach_email))
  into number from receipts where coach_email = r.coach_email;
  r.receipt_number := format('R-%s-%s', extract(year from r.receipt_date),
                             lpad(number, greatest(4, length(number)), '0')); -- lpad alone would cut 10000

  select * into coach from coaches where email = r.coach_email;
  r.coach_name := coalesce(nullif(coach.name, ''), r.coach_email);
  r.business_name := r.coach_name;
  r.biz_number := coach.biz_number;
  r.biz_type := coalesce(nullif(coach.biz_type, ''), 'exempt');
  r.biz_address := coach.biz_address;
  r.biz_phone := coach.biz_phone;
  r.vat_rate := case when r.biz_type = 'licensed' then coalesce(coach.vat_rate, 18) end;

  if exists (
    select from client_debt_transactions
    where id = any (p_payments)
      and (created_at at time zone 'Asia/Jerusalem')::date < (now() at time zone 'Asia/Jerusalem')::date) then
    -- A receipt has one share. Payments without it lower the percentage.
    select deputy_email, round(sum(pct * amount) / r.amount, 2), collector
    into r.split_deputy_email, r.split_pct, r.split_collector
    from private.payment_shares join client_debt_transactions d on d.id = payment_id
    where d.id = any (p_payments) and (client_email, coach_email) = (r.client_email, r.coach_email)
    group by deputy_email, collector order by sum(pct * amount) desc limit 1;
  else
    select deputy_email, deputy_pct, collector into r.split_deputy_email, r.split_pct, r.split_collector
    from private.split_on_receipts(r.client_email, r.coach_email);
  end if;

  r.created_at := now();
  insert into receipts overriding user value values (r.*) returning * into r; -- generates its id
  if p_payments <> '{}' then
    with paid as (
      update client_debt_transactions set receipt_id = r.id
      where id = any (p_payments) and receipt_id is null and origin is null
        and (client_email, coach_email, type, status) = (r.client_email, r.coach_email, 'payment', 'approved')
      returning amount
    )
    select sum(amount), count(*) into total, places from paid;
    if (total, places) is distinct from (r.amount, cardinality(p_payments)) then
      raise exception 'התשלום השתנה, או שכבר יש לו קבלה. רענן את הדף ונסה שוב.';
    end if;
    return r;
  end if;
  insert into client_debt_transactions
    (client_email, coach_email, type, category, amount, note, txn_date, created_by, receipt_id, by_receipt, for_months)
  values (r.client_email, r.coach_email, 'payment', coalesce(r.payment_method, 'קבלה'), r.amount,
          'תשלום ע״פ קבלה ' || r.receipt_number, r.receipt_date, coalesce(p_by, r.coach_name), r.id, true, p_for_months);
  return r;
end $$;

/* Cancels a receipt, unless it was cancelled before. If the payment that was written with it still exists, adds a charge
   that offsets it, and the months that it paid are open again, but for one that was marked with this receipt: its mark stays
   until the coach takes it back. What was charged only because of this payment isn't owed any more. Returns whether the
   trainee owes the amount again. */
create or replace function private.cancel_receipt(p_id bigint, p_reason text) returns boolean
language plpgsql as $$
declare
  r         receipts;
  months    bigint[];
  has_paid  boolean;                                   -- months, or a part of them
  was_asked boolean;                                   -- the payment was for something that is asked for without it too
begin
  update receipts set cancelled_at = now(), cancelled_reason = p_reason
  where id = p_id and cancelled_at is null returning * into r;
  if not found then return false; end if;
  -- Payments that existed before the receipt stay, and can get another receipt.
  update client_debt_transactions set receipt_id = null where receipt_id = p_id and not by_receipt;
  months := array(
    select m.id from client_debt_transactions d join client_payments m on m.id = any (for_months)
    where d.receipt_id = p_id and type = 'payment' and m.receipt_id is distinct from p_id
    union all -- those whose payment was deleted before
    select id from client_payments m
    where client_email = r.client_email and receipt_id = p_id and not exists (
      select from client_debt_transactions d
      where d.client_email = r.client_email and type = 'payment' and m.id = any (for_months)));
  has_paid := exists (
    select from client_debt_transactions
    where receipt_id = p_id and type = 'payment' and coalesce(for_months <> '{}', true));
  perform private.unpay(months);
  delete from client_debt_transactions
  where with_payment in (select id from client_debt_transactions where receipt_id = p_id and type = 'payment');
  was_asked := not found;
  insert into client_debt_transactions
    (client_email, coach_email, type, category, amount, note, txn_date, created_by, receipt_id, by_receipt)
  select client_email, coach_email, 'charge', 'ביטול קבלה', amount, 'ביטול קבלה ' || r.receipt_number,
         current_date, r.coach_name, p_id, true
  from client_debt_transactions where receipt_id = p_id and type = 'payment';
  was_asked := found and was_asked;
  perform private.reopen(r.client_email, r.coach_email, months, case when has_paid then r.amount else 0 end);
  return was_asked;
end $$;

/* Issues a receipt by hand. `p_payments` are the payments that it is for, if they are already in the trainee's account. They
   add up to its amount, and none has a receipt. Otherwise, `p_for_months` and `p_charge_as` say what the money is for
   (add_payment in debts.sql). */
create or replace function issue_receipt(
  p_client text, p_amount numeric, p_description text, p_date date,
  p_method text default null, p_notes text default null, p_payments bigint[] default null,
  p_for_months bigint[] default null, p_charge_as text default null
) returns receipts
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  trainee clients;
  r       receipts;
begin
  perform private.must_be_coach_of(p_client);
  if coalesce(round(p_amount, 2), 0) <= 0 then raise exception 'יש להזין סכום תקין'; end if;
  if coalesce(trim(p_description), '') = '' then raise exception 'יש להזין תיאור שירות'; end if;
  if p_date is null then raise exception 'יש לבחור תאריך'; end if;

  select * into trainee from clients where email = p_client for no key update; -- first, as everywhere
  r.coach_email := coalesce(trainee.coach_email, caller_email()); -- without a coach, the trainee pays the owner
  r.client_email := trainee.email;
  r.client_name := private.shown_name(trainee.name, trainee.email);
  r.amount := p_amount;
  r.description := trim(p_description);
  r.payment_method := nullif(trim(p_method), '');
  r.notes := nullif(trim(p_notes), '');
  r.receipt_date := p_date;
  select logo_url into r.coach_logo_url from coaches where email = r.coach_email;
  r := private.write_receipt(r, p_payments => p_payments,
                             p_for_months => case when p_charge_as is null then p_for_months else '{}' end);
  if p_charge_as is not null then
    perform private.charge_with_payment(id, p_charge_as, r.description) from client_debt_transactions
    where receipt_id = r.id and by_receipt;
  end if;
  return r;
end $$;

/*
 * Cancels a receipt for the coach who issued it. Returns
 *   ok       the trainee owes its amount again
 *   no-debt  the trainee's debt is unchanged: the receipt was for existing payments, its own payment was deleted, or it
 *            was for something that was charged only because it was paid
 *   not-found, forbidden, already-cancelled
 */
create or replace function cancel_receipt(p_id bigint, p_reason text default null) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  r receipts;
begin
  if caller_email() is null then return 'forbidden'; end if;
  perform from clients where email = ( -- first, as everywhere
    select client_email from receipts where id = p_id and (coach_email = as_coach() or is_admin())) for no key update;
  perform from receipts where id = p_id and (coach_email = as_coach() or is_admin()) for update;
  select * into r from receipts where id = p_id;
  if r.id is null then return 'not-found'; end if;
  if r.coach_email is distinct from as_coach() and not is_admin() then return 'forbidden'; end if;
  if r.cancelled_at is not null then return 'already-cancelled'; end if;
  return case when private.cancel_receipt(p_id, nullif(trim(p_reason), '')) then 'ok' else 'no-debt' end;
end $$;
grant execute on function issue_receipt(text, numeric, text, date, text, text, bigint[], bigint[], text),
  cancel_receipt(bigint, text) to signed_in;
