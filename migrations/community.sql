-- A coach's community: posts, likes, reports and blocked authors.

/* Returns whether the caller belongs to this coach's community: the coach, one of their trainees, or the owner. */
create or replace function _in_community(coach text) returns boolean
language sql stable parallel safe security definer set search_path = public, pg_temp as
$$ select coalesce(coach in (as_coach(), my_coach()), false) or is_admin() $$;
grant execute on function _in_community(text) to guest, signed_in;

create table if not exists feed_posts (
  id           bigint generated always as identity primary key,
  coach_email  text not null,                          -- the coach whose community it is
  author_email text not null,
  author_name  text,
  content      text,
  image_url    text,
  created_at   timestamptz not null default now()
);
create index if not exists idx_feed_posts on feed_posts (coach_email, created_at desc);
call private.people_write('feed_posts', a_day => 300);

create policy fp_sel on feed_posts for select to signed_in using (
  coach_email = (select as_coach()) or coach_email = (select my_coach()) or (select is_admin()));

create policy fp_ins on feed_posts for insert to signed_in with check (
  author_email = (select caller_email()) and _in_community(coach_email));

create policy fp_del on feed_posts for delete to signed_in using (
  author_email = (select caller_email()) or coach_email = (select as_coach()) or (select is_admin()));

create or replace function private.sign_feed_post() returns trigger
language plpgsql security definer set search_path = public, pg_temp as
$$ begin new.author_name := private.name_among(new.coach_email); return new; end $$;

create or replace trigger trg_sign_feed_post before insert on feed_posts
  for each row when (current_user = 'signed_in') execute function private.sign_feed_post();

create table if not exists feed_likes (
  post_id    bigint not null references feed_posts on delete cascade,
  user_email text not null,
  created_at timestamptz not null default now(),
  primary key (post_id, user_email)
);
call private.people_write('feed_likes');

-- Likes follow their post: the subqueries find only posts that the caller may read.
create policy fl_sel on feed_likes for select to signed_in using (
  exists (select from feed_posts where id = post_id));

create policy fl_cud on feed_likes for all to signed_in
  using (user_email = (select caller_email()))
  with check (user_email = (select caller_email()) and exists (select from feed_posts where id = post_id));

-- `post_id` has no foreign key, so a report stays when its post is deleted.
create table if not exists feed_reports (
  id             bigint generated always as identity primary key,
  post_id        bigint not null,
  reporter_email text not null,
  post_author    text,
  coach_email    text,                                 -- the coach whose community it is
  reason         text not null,
  status         text not null default 'open',         -- open, reviewed, removed
  created_at     timestamptz not null default now(),
  unique (post_id, reporter_email)
);
create index if not exists idx_feed_reports_status on feed_reports (status, created_at desc);
call private.people_write('feed_reports', a_day => 50, changes => 'status');

create policy report_read_own_or_coach on feed_reports for select to signed_in using (
  reporter_email = (select caller_email()) or coach_email = (select as_coach()) or (select is_admin()));

create policy report_close on feed_reports for update to signed_in using ((select is_admin()));

create policy report_insert_own on feed_reports for insert to signed_in with check (
  reporter_email = (select caller_email()) and coach_email is not null);

/* Fills in the post's author and community, whatever the reporter sent. If the reporter can't read the post, both stay
   empty, and the row rule refuses the report. */
create or replace function private.report_of_post() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  new.post_author := null;
  new.coach_email := null;
  select author_email, coach_email into new.post_author, new.coach_email from feed_posts where id = new.post_id;
  return new;
end $$;

create or replace trigger trg_report_of_post before insert on feed_reports
  for each row when (current_user = 'signed_in') execute function private.report_of_post();

-- Blocked authors. The feed hides their posts from the user who blocked them.
create table if not exists user_blocks (
  id            bigint generated always as identity primary key,
  user_email    text not null,
  blocked_email text not null,
  created_at    timestamptz not null default now(),
  constraint idx_user_blocks_user unique (user_email, blocked_email)
);
call private.people_write('user_blocks', names => 'blocked_email');

create policy blocks_manage_own on user_blocks for all to signed_in using (user_email = (select caller_email()));

/* Closes all open reports on a post and returns their number. The owner either removes the post or keeps it. */
create or replace function close_reports(p_post bigint, p_remove boolean) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  closed int;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה');
  update feed_reports set status = case when p_remove then 'removed' else 'reviewed' end
  where post_id = p_post and status = 'open';
  get diagnostics closed = row_count;
  if p_remove then delete from feed_posts where id = p_post; end if;
  return closed;
end $$;
grant execute on function close_reports(bigint, boolean) to signed_in;
