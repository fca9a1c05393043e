-- Until when somebody listens to a mailbox: providers allow few connections.
alter table public.postara_accounts add column listened_until timestamptz;

-- What of other apps belongs to a deal, such as a thread of mails. Everybody who sees the deal sees it.
create table public.dealwright_deal_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  deal_id uuid not null references public.dealwright_deals (id) on delete cascade,
  app_key text not null check (length(app_key) <= 50),
  entity_type text not null check (length(entity_type) <= 50),
  entity_id text not null check (length(entity_id) <= 200),
  entity_title text not null check (length(entity_title) <= 1000),
  entity_status text check (length(entity_status) <= 50),
  link_type text not null default 'related' check (length(link_type) <= 50),
  entity_metadata jsonb not null default '{}' check (jsonb_typeof(entity_metadata) = 'object' and length(entity_metadata::text) <= 20000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (deal_id, app_key, entity_id)
);
create index on public.dealwright_deal_links (workspace_id);
create index on public.dealwright_deal_links (created_by);
select app.protect_workspace('public.dealwright_deal_links'), app.announce('public.dealwright_deal_links');
create policy of_deal on public.dealwright_deal_links as restrictive to authenticated
  using (deal_id in (select id from public.dealwright_deals)) with check (deal_id in (select id from public.dealwright_deals));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function postara_end_round(uuid,timestamp with time zone,integer);

create or replace function public.postara_may(p_account_id uuid, p_right text) returns boolean language sql stable set search_path = '' as $$
  select p_account_id = any (app.postara_mine(p_right))
$$;

select app.offer('public.postara_may(uuid,text)', 'authenticated');

create or replace function public.postara_look_again(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.postara_look_at(p_account_id, now())
$$;

select app.offer('public.postara_look_again(uuid)', 'service_role');

create or replace function public.postara_listen(p_account_id uuid, p_seconds int) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_accounts set listened_until = now() + make_interval(secs => p_seconds)
  where id = p_account_id and coalesce(listened_until, '-infinity') < now() + interval '8 seconds';
  return found;
end $$;

select app.offer('public.postara_listen(uuid,integer)', 'service_role');

create or replace function public.postara_figures(p_account_id uuid, p_days int, p_zone text default 'UTC') returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v jsonb;
begin
  perform app.postara_require(p_account_id, 'own');
  if not exists (select from pg_timezone_names where name = p_zone) then p_zone := 'UTC'; end if;
  with m as materialized (
    select thread_id, is_sent, sent_at, lower(from_email) as email, from_name, people, is_automatic or category is not null as is_program
    from public.postara_messages
    where account_id = p_account_id and sent_at > now() - make_interval(days => greatest(1, least(p_days, 366))) and box <> 'junk'
  ), gaps as (
    -- Each answer to somebody else's mail, within a week.
    select email, is_sent, before_email, extract(epoch from sent_at - before_at) / 3600 as hours from (
      select *, lag(sent_at) over w as before_at, lag(is_sent) over w as before_sent, lag(email) over w as before_email
      from m window w as (partition by thread_id order by sent_at)) g
    where before_sent <> is_sent and sent_at - before_at between interval '1 second' and interval '7 days'
  ), met as (
    select email, max(name) as name, sum(sent)::int as sent, sum(received)::int as received, max(at) as last_at from (
      select email, from_name as name, 0 as sent, 1 as received, sent_at as at from m where not is_sent and not is_program
      union all
      select p, null, 1, 0, sent_at from m cross join unnest(people) p where is_sent
    ) p group by email order by sum(sent) + sum(received) desc, email limit 50
  )
  select jsonb_build_object(
    'sent', count(*) filter (where is_sent), 'received', count(*) filter (where not is_sent),
    'answerHours', (select avg(hours) from gaps where is_sent),
    'days', (select coalesce(jsonb_object_agg(day, jsonb_build_array(sent, received)), '{}') from (
      select (sent_at at time zone p_zone)::date as day, count(*) filter (where is_sent) as sent, count(*) filter (where not is_sent) as received from m group by 1) d),
    'hours', (select coalesce(jsonb_agg(jsonb_build_array(weekday, hour, n)), '[]') from (
      select extract(isodow from sent_at at time zone p_zone)::int as weekday, extract(hour from sent_at at time zone p_zone)::int as hour, count(*) as n
      from m group by 1, 2) h),
    'people', (select coalesce(jsonb_agg(to_jsonb(met) || jsonb_build_object(
        'theirHours', (select avg(hours) from gaps g where not g.is_sent and g.email = met.email),
        'yourHours', (select avg(hours) from gaps g where g.is_sent and g.before_email = met.email)) order by sent + received desc, email), '[]') from met))
  into v from m;
  return v;
end $$;

select app.offer('public.postara_figures(uuid,integer,text)', 'authenticated');

create or replace function public.postara_health(p_account_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, 'own');
  return (select jsonb_build_object('threads', count(*), 'unread', count(*) filter (where not is_read), 'unlabeled', count(*) filter (where labels = '{}'),
      'starred', count(*) filter (where is_starred), 'stale', count(*) filter (where not is_read and last_message_at < now() - interval '30 days'))
    from public.postara_threads where account_id = p_account_id and not (is_archived or is_trashed or is_junk or is_snoozed))
    || jsonb_build_object('hasMail', exists (select from public.postara_threads where account_id = p_account_id),
      'scores', (select coalesce(jsonb_agg(jsonb_build_object('day', day, 'score', score) order by day), '[]')
        from public.postara_scores where account_id = p_account_id and day > current_date - 30));
end $$;

select app.offer('public.postara_health(uuid)', 'authenticated');

create or replace function public.postara_keep_score(p_account_id uuid, p_score int) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, 'own');
  insert into public.postara_scores (account_id, day, score) values (p_account_id, current_date, greatest(0, least(p_score, 100)))
  on conflict (account_id, day) do update set score = excluded.score;
end $$;

select app.offer('public.postara_keep_score(uuid,integer)', 'authenticated');

create or replace function public.postara_end_send(p_id uuid, p_attempt int, p_event text, p_error text default null, p_mail jsonb default null)
returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_mail record;
  v_again constant boolean := p_event in ('later', 'held') and p_attempt < 8;
  v_status constant text := case when p_event in ('sent', 'uncertain') then p_event when v_again then 'queued' else 'failed' end;
begin
  update public.postara_scheduled_sends set status = v_status, last_error = left(p_error, 500), updated_at = now(),
    sent_at = case when v_status = 'sent' then now() end,
    send_at = case when v_again then now() + interval '1 minute' * power(3, p_attempt - 1) else send_at end
  where id = p_id and attempt_count = p_attempt and status in ('sending', 'uncertain') returning * into v;
  if v.id is null then return null; end if;
  if v_again then
    perform app.postara_plan_letters(v.account_id);
    return v;
  end if;
  if v_status = 'sent' then
    perform from public.postara_accounts where id = v.account_id for no key update;
    if p_mail is not null then
      select * into v_mail from app.postara_keep_mail(v.account_id,
        (select lower(address) from public.postara_accounts where id = v.account_id), 'sent', p_mail);
      perform app.postara_sum_up(array[v_mail.thread_id]);
      update public.postara_scheduled_sends set message_id = v_mail.id where id = v.id returning * into v;
      update public.postara_sequence_enrollments set thread_id = v_mail.thread_id where id = app.as_id(v.payload ->> 'enrollment_id');
    end if;
    delete from public.postara_drafts where id = v.draft_id and account_id = v.account_id;
  end if;
  if v_status = 'failed' then
    update public.postara_sequence_enrollments set status = 'bounced', next_run_at = null, stopped_reason = left(p_error, 500)
    where id = app.as_id(v.payload ->> 'enrollment_id') and status in ('pending', 'running');
  end if;
  insert into public.postara_send_log (account_id, send_id, status, error_message, metadata)
  values (v.account_id, v.id, v_status, left(p_error, 500), jsonb_build_object('subject', v.payload ->> 'subject', 'to', v.payload -> 'to'));
  perform app.postara_tell(v.account_id, case v_status when 'sent' then 'message.sent' else 'message.failed' end,
    jsonb_build_object('message_id', v.message_id, 'subject', v.payload ->> 'subject', 'to', v.payload -> 'to', 'error', p_error));
  return v;
end $$;

select app.offer('public.postara_end_send(uuid,integer,text,text,jsonb)', 'service_role');

create or replace function app.postara_operator_sql(p_name text, p_value text) returns text language plpgsql stable set search_path = '' as $$
declare
  v constant text := lower(trim(p_value));
  v_size constant text := substring(v from '(\d{1,15})$');
  v_mail constant text := 'exists (select from public.postara_messages m where m.thread_id = t.id and %s)';
begin
  if v = '' then return 'true'; end if;
  return case p_name
    when 'from' then format('strpos(people_text, %L) > 0', v)
    -- By their words first: nobody waits until all heads were looked through.
    when 'to' then format('id in (select m.thread_id from public.postara_messages m where m.words @@ %L::tsquery and strpos(lower(m.to::text || m.cc::text), %L) > 0)',
      app.postara_query(v), v)
    when 'subject' then format('strpos(lower(subject), %L) > 0', v)
    when 'label' then format('exists (select from unnest(labels) l where lower(l) = %L)', v)
    when 'category' then format('lower(category) = %L', v)
    when 'is' then case v when 'unread' then 'not is_read' when 'read' then 'is_read' when 'starred' then 'is_starred' when 'snoozed' then 'is_snoozed'
      when 'archived' then 'is_archived' when 'trashed' then 'is_trashed' else 'true' end
    when 'has' then case when v in ('attachment', 'attachments', 'file') then 'has_files'
      when v = 'link' then format(v_mail, 'm.body_text ~* ''https?://''')
      when v = 'image' then 'has_files and ' || format(v_mail, 'jsonb_path_exists(m.attachments, ''$[*] ? (@.content_type like_regex "^image/" flag "i")'')')
      else 'true' end
    when 'after' then coalesce(format('last_message_at >= %L::timestamptz', app.read_moment(trim(p_value))), 'true')
    when 'before' then coalesce(format('last_message_at < %L::timestamptz', app.read_moment(trim(p_value))), 'true')
    when 'larger' then coalesce(format('size_bytes >= %s', v_size), 'true')
    when 'smaller' then coalesce(format('size_bytes > 0 and size_bytes < %s', v_size), 'true')
    when 'size' then coalesce(case left(v, 1) when '>' then 'size_bytes > ' when '<' then 'size_bytes > 0 and size_bytes < ' when '=' then 'size_bytes = '
      else 'size_bytes >= ' end || v_size, 'true')
    else 'true' end;
end $$;

create or replace function public.postara_end_round(p_account_id uuid, p_there int, p_began timestamptz default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with gone as (
    delete from public.postara_messages where account_id = p_account_id and gone_at < p_began returning thread_id
  ) select array_agg(distinct thread_id) into v_threads from gone;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
  update public.postara_accounts a set looked_at = now(), error = null, mails_there = coalesce(p_there, mails_there),
    mails_here = (select count(*) from public.postara_places p join public.postara_folders f on f.id = p.folder_id where f.account_id = a.id)
  where id = p_account_id and (mails_here < mails_there or mails_there <> p_there or error is not null or looked_at is null or looked_at < now() - interval '1 minute');
end $$;

select app.offer('public.postara_end_round(uuid,integer,timestamp with time zone)', 'service_role');

create or replace function app.postara_plan_sequence(p_sequence_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('postara-sequence', min(e.next_run_at), jsonb_build_object('sequence_id', p_sequence_id, 'lane', 'sequence ' || p_sequence_id))
  from public.postara_sequence_enrollments e join public.postara_sequences s on s.id = e.sequence_id and s.is_active
  where s.id = p_sequence_id and e.status in ('pending', 'running') and e.next_run_at is not null
$$;

create or replace function app.postara_sequence_changed() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.postara_plan_sequence((to_jsonb(new) ->> tg_argv[0])::uuid);
  return null;
end $$;

create or replace function public.postara_take_enrolled(p_sequence_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with due as (
    select e.* from public.postara_sequence_enrollments e join public.postara_sequences s on s.id = e.sequence_id and s.is_active
    where e.sequence_id = p_sequence_id and e.status in ('pending', 'running') and e.next_run_at <= now() order by e.next_run_at, e.id limit 200
  ), first as (select step_id from due limit 1)
  select jsonb_build_object(
    'window', (select send_window from public.postara_sequences where id = p_sequence_id),
    'steps', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'delay_days', delay_days, 'subject', subject, 'body', body, 'errorHandling', 'continue') order by step_order), '[]')
      from public.postara_sequence_steps where sequence_id = p_sequence_id),
    'standing', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'step', due.step_id, 'tries', tries, 'woken', woken, 'email', contact_email,
        'name', contact_name, 'variables', variables)), '[]') from due, first where due.step_id is not distinct from first.step_id))
$$;

select app.offer('public.postara_take_enrolled(uuid)', 'service_role');

create or replace function public.postara_settle_enrolled(p_sequence_id uuid, p_step_id uuid, p_moves jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  e public.postara_sequence_enrollments;
  v_account constant public.postara_accounts := (
    select a from public.postara_accounts a join public.postara_sequences s on s.account_id = a.id where s.id = p_sequence_id);
begin
  for v in select * from jsonb_array_elements(p_moves) loop
    update public.postara_sequence_enrollments set
      step_id = (v ->> 'next')::uuid, tries = coalesce((v ->> 'tries')::int, 0), woken = v ->> 'woken',
      next_run_at = case when v ->> 'end' is null then coalesce((v ->> 'due_at')::timestamptz, now()) end,
      status = case v ->> 'end' when 'completed' then 'completed' when 'failed' then 'stopped' else 'running' end,
      stopped_reason = v ->> 'error', current_step = current_step + (v -> 'letter' is not null)::int
    where id = (v ->> 'id')::uuid and status in ('pending', 'running') and step_id is not distinct from (v ->> 'stood')::uuid returning * into e;
    continue when e.id is null or v -> 'letter' is null;
    insert into public.postara_scheduled_sends (account_id, created_by, idempotency_key, payload)
    values (v_account.id, v_account.user_id, format('sequence %s %s', e.id, p_step_id), (v -> 'letter') || jsonb_build_object('enrollment_id', e.id,
      'reply_to_message_id', (select m.id from public.postara_messages m where m.thread_id = e.thread_id order by seq desc limit 1)))
    on conflict do nothing;
    if found then update public.postara_sequence_steps set sent = sent + 1 where id = p_step_id; end if;
  end loop;
  perform app.postara_plan_letters(v_account.id), app.postara_plan_sequence(p_sequence_id);
end $$;

select app.offer('public.postara_settle_enrolled(uuid,uuid,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger go_on after insert or update of next_run_at on public.postara_sequence_enrollments for each row
  when (new.next_run_at is not null) execute function app.postara_sequence_changed('sequence_id');
create trigger go_on after update of is_active on public.postara_sequences for each row
  when (new.is_active and not old.is_active) execute function app.postara_sequence_changed('id');
