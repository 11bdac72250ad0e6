-- Questionnaires from the public landing page, stored by a server function. The platform's owner, and coaches with the
-- role `admin`, check the payment and start the work.

create table if not exists intake_forms (
  id                bigint generated always as identity primary key,
  full_name         text not null,
  phone             text,
  email             text,
  answers           json not null default '{}',          -- {question: answer}, in the order asked
  pdf_url           text,
  created_at        timestamptz not null default now(),

  payment_status    text not null default 'pending',     -- pending, verified, refunded
  payment_ref       text,
  payment_amount    numeric(10,2),
  payment_proof_url text,
  plan_label        text,

  verified_at       timestamptz,
  work_started_at   timestamptz,                         -- no refund is due after this
  refunded_at       timestamptz,
  refund_note       text
);
-- True: the platform's owner will be told in a mail about several questionnaires.
alter table intake_forms add column if not exists mail_waits boolean not null default false;
create index if not exists idx_intake_created on intake_forms (created_at desc);
create index if not exists idx_intake_mail on intake_forms (created_at) where mail_waits;
create index if not exists idx_intake_email on intake_forms (email);
call private.people_write('intake_forms', but => 'mail_waits');

create policy intake_sel on intake_forms for select to signed_in using (
  (select is_staff()));

create policy intake_upd on intake_forms for update to signed_in using (
  (select is_staff()));

create policy intake_del on intake_forms for delete to signed_in using ((select is_admin()));

/* Deletes a questionnaire's files with it. It was sent without an account, so they are in nobody's folder. */
create or replace function private.delete_intake_files() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from storage.files where bucket = 'client-files' and path like 'intake/%' and bucket || '/' || path in (
    select storage.links_in(concat_ws(' ', old.pdf_url, old.payment_proof_url)));
  return null;
end $$;

create or replace trigger trg_delete_intake_files after delete on intake_forms
  for each row execute function private.delete_intake_files();

create policy dep_sel_intake_forms on intake_forms for select to signed_in using (
  email in (select deputy_trainees()));
