-- AI credits. A coach's wallet is their row in coach_tokens. A self-serve trainee's wallet is `tokens_balance` in
-- their row of clients. Pages can read wallets but not write them: every change is made here, together with its
-- row in the ledger.

create table if not exists coach_tokens (
  coach_email text primary key,
  balance     int not null default 0 check (balance >= 0),
  updated_at  timestamptz not null default now()
);
alter table coach_tokens enable row level security;

create table if not exists token_usage (
  id            bigint generated always as identity primary key,
  coach_email   text not null,
  amount        int not null,                          -- above 0: spent; below 0: received; 0: free work, only noted
  kind          text not null,                         -- plan, nutrition, photo_plan, subscription, autopilot, churn,
                                                       -- purchase, admin_grant, admin_set, referral
  label         text,
  balance_after int,
  created_at    timestamptz not null default now(),
  refunded_at   timestamptz,
  is_open       boolean not null default false         -- the result of this build isn't stored yet
);
alter table token_usage drop column if exists entry, drop column if exists is_final;
create index if not exists idx_token_usage_coach on token_usage (coach_email, created_at desc);
create index if not exists idx_token_usage_open on token_usage (coach_email) where is_open;
alter table token_usage enable row level security;

-- An open panel then shows granted credits at once.
create or replace trigger trg_token_usage_announce after insert on token_usage
  for each row when (new.amount < 0) execute function private.announce_insert();

create table if not exists client_token_spends (
  id           bigint generated always as identity primary key,
  client_email text not null,
  amount       int not null check (amount > 0),
  kind         text,
  label        text,
  created_at   timestamptz not null default now(),
  refunded_at  timestamptz,
  is_open      boolean not null default false
);
alter table client_token_spends drop column if exists entry, drop column if exists is_final;
create index if not exists idx_token_spends_client on client_token_spends (client_email, created_at desc);
create index if not exists idx_token_spends_open on client_token_spends (client_email) where is_open;
alter table client_token_spends enable row level security;

drop policy if exists ct_sel on coach_tokens;
create policy ct_sel on coach_tokens for select to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

drop policy if exists tu_sel on token_usage;
create policy tu_sel on token_usage for select to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

drop policy if exists cts_sel on client_token_spends;
create policy cts_sel on client_token_spends for select to signed_in using (
  client_email = (select caller_email()) or (select is_admin()));

-- Requests to buy credits. The platform's owner decides them.
create table if not exists token_requests (
  id             bigint generated always as identity primary key,
  coach_email    text not null,                        -- who asks: a coach or a self-serve trainee
  coach_name     text,
  tokens         int not null,
  price          int,                                  -- shekels
  status         text not null default 'pending',      -- pending, approved, rejected
  requester_kind text,                                 -- freelancer; coach, or empty
  created_at     timestamptz not null default now(),
  entry          uuid
);
create index if not exists idx_token_requests_pending on token_requests (status, created_at) where status = 'pending';
create index if not exists idx_token_requests_coach on token_requests (coach_email);
create unique index if not exists idx_token_requests_once on token_requests (coach_email, entry);
alter table token_requests enable row level security;
call private.people_write('token_requests');

drop policy if exists tr_sel on token_requests;
create policy tr_sel on token_requests for select to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

-- Self-serve trainees ask with request_client_tokens instead, which sets the price.
drop policy if exists tr_coach_ins on token_requests;
create policy tr_coach_ins on token_requests for insert to signed_in with check (
  coach_email = (select email from coaches where email = caller_email())
  and status = 'pending' and coalesce(requester_kind, 'coach') = 'coach');

/* Sets the coach's name from their own row. Under another coach's name, they could get credits that the other
   coach paid for. */
create or replace function private.sign_token_request() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin new.coach_name := (select nullif(btrim(name), '') from coaches where email = new.coach_email); return new; end $$;

create or replace trigger trg_sign_token_request before insert on token_requests
  for each row when (current_user = 'signed_in') execute function private.sign_token_request();

/* Returns whether the caller is a self-serve trainee. */
create or replace function private.is_freelancer() returns boolean
language sql stable as
$$ select exists (select from clients where email = caller_email() and client_type = 'freelancer' and not is_asked) $$;

/* Returns whether a person pays from a coach's wallet. Somebody who has only signed up as a coach still
   pays as a trainee. */
create or replace function private.has_wallet(p_email text) returns boolean
language sql stable as
$$ select exists (select from coaches where email = p_email and role is distinct from 'pending') $$;

/* Returns whether a charge of this kind pays for something already delivered. All other work is paid in
   advance, and can fail. */
create or replace function private.is_delivered(p_kind text) returns boolean
language sql immutable as
$$ select p_kind in ('subscription', 'admin_set', 'photo_plan') $$;

/* Adds credits to a person's wallet, or takes them. Returns the new balance, or null if the wallet doesn't hold enough. */
create or replace function private.change_balance(p_email text, p_by int) returns int
language plpgsql as $$
declare
  after int;
begin
  if private.has_wallet(p_email) then
    update coach_tokens set balance = balance + p_by, updated_at = now()
    where coach_email = p_email and balance + p_by >= 0 returning balance into after;
  else
    update clients set tokens_balance = coalesce(tokens_balance, 0) + p_by
    where email = p_email and coalesce(tokens_balance, 0) + p_by >= 0 returning tokens_balance into after;
  end if;
  return after;
end $$;

/* Changes those of a person's charges for which `p_if` holds, and returns the sum of their credits, or null if there are
   none. The two ledgers number their rows separately, so the wallet chooses the ledger, never the id. */
create or replace function private.change_charges(p_email text, p_set text, p_if text) returns int
language plpgsql as $$
declare
  total int;
begin
  execute format('with changed as (update %s set %s where %s returning amount) select sum(amount) from changed',
    case when private.has_wallet(p_email) then 'token_usage' else 'client_token_spends' end, p_set,
    case when private.has_wallet(p_email) then 'coach_email' else 'client_email' end || ' = $1 and ' || p_if)
  into total using p_email;
  return total;
end $$;

/* Charges a piece of AI work before it starts. Somebody who is both coach and trainee pays as a coach. The charge stays
   open until `close_charge` says that the result is stored. */
create or replace function spend_tokens(p_amount int, p_label text, p_kind text default 'plan') returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me        constant text := private.must_be_signed_in();
  is_coach  constant boolean := private.has_wallet(me);
  opens     constant boolean := not private.is_delivered(p_kind);
  remaining int;
  spend     bigint;
begin
  if coalesce(p_amount, 0) <= 0 then raise exception 'סכום לא תקין'; end if;
  if not is_coach and not private.is_freelancer() then raise exception 'אין ארנק לחשבון הזה'; end if;
  remaining := private.change_balance(me, -p_amount);
  if remaining is null then
    return json_build_object('ok', false, 'reason', 'insufficient', 'balance', coalesce(case when is_coach
      then (select balance from coach_tokens where coach_email = me)
      else (select tokens_balance from clients where email = me) end, 0));
  elsif is_coach then
    insert into token_usage (coach_email, amount, kind, label, balance_after, is_open)
    values (me, p_amount, p_kind, p_label, remaining, opens) returning id into spend;
  else
    insert into client_token_spends (client_email, amount, kind, label, is_open)
    values (me, p_amount, p_kind, p_label, opens) returning id into spend;
  end if;
  return json_build_object(
    'ok', true, 'balance', remaining, 'actor', case when is_coach then 'coach' else 'freelancer' end, 'spend_id', spend);
end $$;

/* Refunds one of the caller's own charges after a failed build, once, within 15 minutes. `reason` is `stored` if the
   result was stored although the page got no answer. */
create or replace function refund_own_tokens(p_spend_id bigint) returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me       constant text := private.must_be_signed_in();
  this     constant text := format('id = %L and ', p_spend_id);
  refunded constant int := private.change_charges(me, 'refunded_at = now(), is_open = false',
    this || 'is_open and created_at > now() - interval ''15 minutes''');
begin
  if refunded is not null then
    return json_build_object('ok', true, 'balance', private.change_balance(me, refunded), 'refunded', refunded);
  end if;
  return json_build_object('ok', false, 'reason', case when private.change_charges(me, 'is_open = false',
    this || 'not is_open and refunded_at is null and not private.is_delivered(kind)') > 0 then 'stored' else 'not_refundable' end);
end $$;

/* Makes a charge final, because the result of the build was stored, or was seen and given up. A charge that was refunded
   in the meantime is taken again if the wallet holds enough. */
create or replace function close_charge(p_spend_id bigint) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me   constant text := private.must_be_signed_in();
  this constant text := format('id = %L', p_spend_id);
  owed int;
begin
  perform private.change_charges(me, 'is_open = false', this);
  owed := private.change_charges(me, 'refunded_at = null', this || ' and refunded_at is not null');
  if owed > 0 and private.change_balance(me, -owed) is null then
    perform private.change_charges(me, 'refunded_at = now()', this);
  end if;
end $$;

/* Closes the charges of a plan, menu or proposal in the transaction that stores it, so that a lost answer
   can't make it free. */
create or replace function private.close_charges() returns trigger language plpgsql as $$
begin
  perform close_charge(charge) from unnest(new.charges) charge;
  return null;
end $$;
create or replace trigger trg_training_plans_paid after insert or update of charges on training_plans
  for each row when (new.charges is not null) execute function private.close_charges();
create or replace trigger trg_nutrition_plans_paid after insert or update of charges on nutrition_plans
  for each row when (new.charges is not null) execute function private.close_charges();
create or replace trigger trg_pending_changes_paid after insert on pending_changes
  for each row when (new.charges is not null) execute function private.close_charges();

/* Refunds the charges of builds that had no result, because their page was closed or never learned that it had paid. No
   build takes half an hour, so builds that still run in another tab aren't refunded. */
create or replace function refund_open_charges() returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me       constant text := private.must_be_signed_in();
  refunded constant int := private.change_charges(me, 'refunded_at = now(), is_open = false',
    'is_open and created_at < now() - interval ''30 minutes''');
begin
  return json_build_object('refunded', coalesce(refunded, 0), 'balance', private.change_balance(me, refunded));
end $$;
grant execute on function spend_tokens(int, text, text), refund_own_tokens(bigint), close_charge(bigint),
  refund_open_charges() to signed_in;

/* Throws if the coach is gone. Credits in their wallet would go to whoever signs up next with that address. */
create or replace function private.must_be_coachs_wallet(p_email text) returns void
language plpgsql stable as $$
begin
  if not (exists (select from coaches where email = p_email) or private.is_owner(p_email)) then
    raise exception 'המאמן כבר לא במערכת';
  end if;
end $$;

/* Lets the owner add credits to a coach's wallet. */
create or replace function grant_coach_tokens(
  p_coach text, p_tokens int, p_kind text default 'purchase', p_label text default 'רכישת טוקנים'
) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  after int;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה טוען טוקנים');
  if coalesce(p_tokens, 0) <= 0 then raise exception 'כמות לא תקינה'; end if;
  perform private.must_be_coachs_wallet(p_coach);
  -- The reward for referring a coach follows from a code, whatever the address. All other credits were paid for by the
  -- address's owner.
  if p_kind <> 'referral' then perform private.must_be_proved(p_coach); end if;
  insert into coach_tokens as wallet (coach_email, balance) values (p_coach, p_tokens)
  on conflict (coach_email) do update set balance = wallet.balance + p_tokens, updated_at = now()
  returning balance into after;
  insert into token_usage (coach_email, amount, kind, label, balance_after)
  values (p_coach, -p_tokens, p_kind, p_label, after);
  return after;
end $$;

/* Lets the owner set the balance of a coach's wallet. Returns null and changes nothing if the balance is no longer what
   the owner was shown (`p_shown`), because that would erase what was bought or spent since. */
create or replace function set_coach_tokens(p_coach text, p_balance int, p_shown int default null) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  before int;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה טוען טוקנים');
  if coalesce(p_balance, -1) < 0 then raise exception 'כמות לא תקינה'; end if;
  perform private.must_be_coachs_wallet(p_coach);
  perform private.must_be_proved(p_coach);
  insert into coach_tokens (coach_email) values (p_coach) on conflict do nothing;
  select balance into before from coach_tokens where coach_email = p_coach for update;
  if before <> p_shown then return null; end if;
  update coach_tokens set balance = p_balance, updated_at = now() where coach_email = p_coach;
  insert into token_usage (coach_email, amount, kind, label, balance_after)
  values (p_coach, before - p_balance, 'admin_set', 'קביעת יתרה ידנית', p_balance);
  return p_balance;
end $$;

/* Lets the owner add credits to a self-serve trainee's wallet. */
create or replace function grant_client_tokens(p_client text, p_tokens int) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  after int;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה טוען טוקנים');
  if coalesce(p_tokens, 0) <= 0 then raise exception 'כמות לא תקינה'; end if;
  perform private.must_be_proved(p_client);
  update clients set tokens_balance = coalesce(tokens_balance, 0) + p_tokens where email = p_client
  returning tokens_balance into after;
  if not found then raise exception 'המתאמן לא נמצא'; end if;
  return after;
end $$;

/* Lets the owner decide a request for credits: `approved` adds the credits, `rejected` refuses them, and `pending` takes
   a rejection back. `done` is false if the request's state no longer allowed this. `status` is its state now. */
create or replace function decide_token_request(
  p_id bigint, p_status text, out done boolean, out status text, out balance int
)
language plpgsql security definer set search_path = public, pg_temp as $$
#variable_conflict use_column
declare
  asked token_requests;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה טוען טוקנים');
  select * into asked from token_requests where id = p_id for update;
  done := coalesce((asked.status, p_status) in (('pending', 'approved'), ('pending', 'rejected'), ('rejected', 'pending')), false);
  status := case when done then p_status else asked.status end;
  if not done then return; end if;
  if p_status = 'approved' then
    balance := case asked.requester_kind
      when 'freelancer' then grant_client_tokens(asked.coach_email, asked.tokens)
      else grant_coach_tokens(asked.coach_email, asked.tokens) end;
  end if;
  update token_requests set status = p_status where id = p_id;
end $$;
grant execute on function grant_coach_tokens(text, int, text, text), set_coach_tokens(text, int, int),
  grant_client_tokens(text, int), decide_token_request(bigint, text) to signed_in;
