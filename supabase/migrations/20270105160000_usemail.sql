-- The dynamic rules of a campaign as they were when it began, so that all its readers get the same texts.
alter table public.heraldo_send_jobs add column rules jsonb not null default '[]';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.heraldo_fields(heraldo_subscribers,heraldo_campaigns);

create or replace function app.heraldo_reviewed_digest(p_campaign public.heraldo_campaigns) returns text
language sql stable security definer set search_path = '' as $$
  select app.heraldo_digest(p_campaign) || coalesce(md5(nullif(app.heraldo_rules_of(p_campaign), '[]')::text), '')
    || coalesce((select md5(conditions::text) from public.heraldo_segments where id = p_campaign.segment_id), '')
$$;

create or replace function app.heraldo_rules_of(p_campaign public.heraldo_campaigns) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'is_active', is_active, 'match_content', match_content, 'default_content', default_content,
    'condition_field', condition_field, 'condition_operator', condition_operator, 'condition_value', condition_value) order by id), '[]')
  from public.heraldo_dynamic_content_rules
  where workspace_id = p_campaign.workspace_id
    and id::text in (select jsonb_path_query(p_campaign.content, '$.blocks[*] ? (@.type == "dynamic").content.rule_id') #>> '{}')
$$;

create or replace function app.heraldo_guard_campaign() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if old.status not in ('draft', 'archived') or old.sent_at is not null then
      raise exception 'A campaign that went out stays, with what it brought. Archive it instead.' using errcode = 'PT409';
    end if;
    return old;
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.sent_at := null;
    return new;
  end if;
  if (new.status, new.sent_at) is distinct from (old.status, old.sent_at) then
    raise exception 'Start, pause or archive a campaign to change where it stands.' using errcode = '42501';
  end if;
  if (old.status in ('sending', 'paused') or old.sent_at is not null) and app.heraldo_digest(new) <> app.heraldo_digest(old) then
    raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.heraldo_gap(p_campaign public.heraldo_campaigns) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where campaign_id = p_campaign.id order by requested_at desc limit 1;
  return case
    when p_campaign.channel <> 'email' then 'Only email campaigns can be sent.'
    when p_campaign.status not in ('draft', 'scheduled', 'sending', 'cancelled') then 'This campaign went out already.'
    when trim(coalesce(p_campaign.subject, '')) = '' then 'Write a subject line first.'
    when jsonb_array_length(app.list(p_campaign.content -> 'blocks')) = 0 then 'Write something first: the email is empty.'
    when not exists (select from public.heraldo_settings where workspace_id = p_campaign.workspace_id
      and trim(company_name) <> '' and trim(company_address) <> '')
      then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    when v_review.status <> 'approved' then 'A review was asked for, and nobody has approved it yet.'
    when v_review.approved_digest <> app.heraldo_reviewed_digest(p_campaign) then 'This changed after it was approved. Ask for another review.'
    else (select app.filter_gap('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id)
  end;
end $$;

create or replace function public.heraldo_begin_job(p_job_id uuid, p_mailing jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_gap text;
begin
  select * into v_job from public.heraldo_send_jobs where id = p_job_id and status = 'queued' for update;
  if not found then return; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id for update;
  -- Planned days ago: it may have changed since.
  v_gap := app.heraldo_gap(v_campaign);
  if v_gap is not null then
    perform public.heraldo_fail_job(p_job_id, v_gap);
    return;
  end if;

  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, has_more, from_name, from_email, reply_to, subject, html, footer, pictures)
  select p_job_id, v_job.workspace_id, 'heraldo', true, true, true, true, from_name, from_email, reply_to, v_campaign.subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing);
  update public.heraldo_send_jobs set status = 'sending', started_at = now(), rules = app.heraldo_rules_of(v_campaign),
    total_recipients = app.heraldo_count_readers(v_campaign) where id = p_job_id;
  update public.heraldo_campaigns set status = 'sending' where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_change_campaign(p_campaign_id uuid, p_action text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_to text;
  v_label text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused') for update;

  case p_action
    when 'pause' then v_to := 'paused'; v_label := 'Campaign paused';
    when 'resume' then v_to := 'sending'; v_label := 'Campaign resumed';
    when 'cancel' then v_to := case when v_job.started_at is null then 'draft' else 'cancelled' end; v_label := 'Sending cancelled';
    when 'archive' then v_to := 'archived'; v_label := 'Campaign archived';
    when 'restore' then v_to := case when v_campaign.sent_at is null then 'draft'
      when (select status from public.heraldo_send_jobs where campaign_id = p_campaign_id order by created_at desc limit 1) = 'cancelled' then 'cancelled'
      else 'sent' end; v_label := 'Campaign restored';
    else raise exception 'Invalid action' using errcode = '22023';
  end case;
  if p_action = 'pause' and v_job.status is distinct from 'sending' or p_action = 'resume' and v_job.status is distinct from 'paused'
    or p_action = 'cancel' and v_job.id is null or p_action = 'restore' and v_campaign.status <> 'archived' then
    raise exception 'This campaign has moved on meanwhile.' using errcode = 'PT409';
  end if;

  if p_action in ('pause', 'resume') then
    update public.heraldo_send_jobs set status = v_to, paused_at = case p_action when 'pause' then now() end where id = v_job.id;
    update public.mailings set status = case p_action when 'pause' then 'paused' else 'active' end where id = v_job.id;
    if p_action = 'resume' then perform public.wake_mail(); end if;
  elsif v_job.id is not null then
    update public.heraldo_send_jobs set status = 'cancelled', completed_at = now() where id = v_job.id;
    update public.mailings set status = 'ended', has_more = false where id = v_job.id;
    delete from public.heraldo_sends s using public.mail_letters l where l.mailing_id = v_job.id and l.status = 'waiting' and s.id = l.id;
    delete from public.mail_letters where mailing_id = v_job.id and status = 'waiting';
    perform app.heraldo_end_plan(p_campaign_id, false);
  end if;
  -- What reached its first readers has gone out, however it ended.
  update public.heraldo_campaigns set status = v_to,
    sent_at = case when p_action in ('cancel', 'archive') and v_job.started_at is not null then now() else sent_at end,
    schedule = case when v_to = 'draft' then null else schedule end where id = p_campaign_id;
  insert into public.heraldo_campaign_events (workspace_id, campaign_id, event_type, title, description, metadata)
  values (v_campaign.workspace_id, p_campaign_id, 'status_change', v_label, 'Status changed to ' || v_to,
    jsonb_build_object('action', p_action, 'new_status', v_to));
  return v_label;
end $$;

select app.offer('public.heraldo_change_campaign(uuid,text)', 'authenticated');

create or replace function public.heraldo_review(p_id uuid, p_status text, p_comment text default null, p_checklist jsonb default null)
returns void language plpgsql security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where id = p_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace review its campaigns.' using errcode = '42501'; end if;
  if p_status not in ('approved', 'changes_requested', 'in_review') then raise exception 'Invalid decision' using errcode = '22023'; end if;
  if v_review.requester_id = auth.uid() then
    raise exception 'Somebody else has to review what you asked for.' using errcode = '42501';
  end if;
  update public.heraldo_approvals a set status = p_status, reviewed_at = now(), reviewer_comment = nullif(trim(p_comment), ''),
    reviewer_id = auth.uid(), reviewer_email = (select email from public.profiles where user_id = auth.uid()),
    checklist = coalesce(app.list(p_checklist), checklist),
    approved_digest = case p_status when 'approved' then (select app.heraldo_reviewed_digest(c) from public.heraldo_campaigns c where c.id = a.campaign_id) end
  where id = p_id;
  perform app.heraldo_tell(v_review.campaign_id, v_review.requester_id, 'review',
    case p_status when 'approved' then 'Approved' when 'changes_requested' then 'Changes requested' else 'In review' end, nullif(trim(p_comment), ''));
end $$;

select app.offer('public.heraldo_review(uuid,text,text,jsonb)', 'authenticated');

create or replace function app.heraldo_more(p_job_id uuid, p_most int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_topics text[];
  v_source text;
  v_found uuid[];
  v_last uuid;
  -- So many are looked at in one go, also when few of them are meant.
  v_part constant int := 1000;
begin
  select * into strict v_job from public.heraldo_send_jobs where id = p_job_id for update;
  select * into strict v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  v_topics := app.heraldo_topics_of(v_campaign);
  v_source := app.heraldo_source(v_campaign);

  execute format($f$
    select array_agg(id order by id) from (
      select r.id from (%s and r.id > $2 and r.created_at <= $3 order by r.id limit %s) r
      where %s and app.heraldo_wants(r.id, $4) order by r.id limit $5
    ) found $f$, v_source, v_part, app.heraldo_reached_sql(v_campaign))
    into v_found using v_campaign.workspace_id, v_job.last_subscriber, v_job.started_at, v_topics, p_most;
  v_last := v_found[array_length(v_found, 1)];
  if coalesce(array_length(v_found, 1), 0) < p_most then
    -- These were all of this part; the last one may be far behind the last who was meant.
    execute format('select id from (%s and r.id > $2 and r.created_at <= $3 order by r.id limit %s) r order by id desc limit 1', v_source, v_part)
      into v_last using v_campaign.workspace_id, v_job.last_subscriber, v_job.started_at;
  end if;
  if v_last is not null then update public.heraldo_send_jobs set last_subscriber = v_last where id = p_job_id; end if;

  with send as (
    insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email)
    select workspace_id, v_campaign.id, id, email from public.heraldo_subscribers where id = any (v_found)
    on conflict do nothing returning id, subscriber_id
  )
  insert into public.mail_letters (id, mailing_id, email, fields)
  select send.id, p_job_id, reader.email, app.heraldo_fields(reader, v_job.rules)
  from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id;

  if v_last is null then perform app.heraldo_finish(p_job_id, false); end if;
  return v_last is not null;
end $$;

create or replace function app.heraldo_reached_sql(p_campaign public.heraldo_campaigns) returns text
language sql stable set search_path = '' as $$
  select 'r.unsubscribed_at is null and r.bounce_type is distinct from ''hard''
    and not exists (select from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''email''
      and s.value = lower(r.email) and coalesce(s.expires_at > now(), true))
    and not exists (select from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''domain''
      and s.value = split_part(lower(r.email), ''@'', 2) and coalesce(s.expires_at > now(), true))
    and (not exists (select from public.heraldo_audience_subscribers a
        where a.subscriber_id = r.id and a.confirmed_at is null and a.joined_at = r.created_at)
      or exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is not null)) and '
    || coalesce((select app.filter_sql('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id), 'true')
$$;

create or replace function app.heraldo_fields(p_reader public.heraldo_subscribers, p_rules jsonb) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  v_fields jsonb := p_reader.custom_fields || jsonb_strip_nulls(jsonb_build_object('email', p_reader.email,
    'first_name', p_reader.first_name, 'last_name', p_reader.last_name, 'phone', p_reader.phone));
  v_rule public.heraldo_dynamic_content_rules;
  v_holds boolean;
begin
  for v_rule in select * from jsonb_populate_recordset(null::public.heraldo_dynamic_content_rules, p_rules) loop
    execute format('select %s from (select ($1).*) r', app.condition_sql('public.heraldo_subscribers', jsonb_build_object(
      'field', v_rule.condition_field, 'operator', v_rule.condition_operator, 'value', v_rule.condition_value)))
      into v_holds using p_reader;
    v_fields := v_fields || jsonb_build_object('rule ' || v_rule.id,
      case when v_holds and v_rule.is_active then v_rule.match_content ->> 'text' else v_rule.default_content ->> 'text' end);
  end loop;
  return v_fields;
end $$;

create or replace function app.heraldo_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e
      from jsonb_array_elements(p_events) e
    ), known as (
      select event.*, s.sent_at as before_sent, s.delivered_at as before_delivered, s.opened_at as before_opened,
        s.clicked_at as before_clicked, s.bounced_at as before_bounced, s.unsubscribed_at as before_left, s.complained_at as before_complained,
        s.status as before_status
      from event join public.heraldo_sends s on s.id = event.id
    ), stamped as (
      update public.heraldo_sends s set
        status = case when event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then event else status end,
        sent_at = coalesce(s.sent_at, case when event = 'sent' or event = 'failed' and e ? 'bounce' then at end),
        delivered_at = case when event = 'sent' then at when event <> 'bounced' then s.delivered_at end,
        opened_at = coalesce(s.opened_at, case when event = 'opened' then at end),
        clicked_at = coalesce(s.clicked_at, case when event = 'clicked' then at end),
        bounced_at = coalesce(s.bounced_at, case when event in ('bounced', 'failed') and e ? 'bounce' then at end),
        bounce_type = coalesce(s.bounce_type, case when event in ('bounced', 'failed') then e ->> 'bounce' end),
        unsubscribed_at = coalesce(s.unsubscribed_at, case when event = 'left' then at end),
        complained_at = coalesce(s.complained_at, case when event = 'complained' then at end),
        error_message = coalesce(e ->> 'error', s.error_message)
      from known where s.id = known.id
      returning s.*, known.event, known.at, known.e, before_sent, before_delivered, before_opened, before_clicked, before_bounced, before_left, before_complained, before_status
    ), counted as (
      insert into public.heraldo_counts as c
        (campaign_id, workspace_id, at, sent, delivered, opened, clicked, bounced, hard_bounced, unsubscribed, complained, opens, clicks)
      select campaign_id, workspace_id, at, sum(sent), sum(delivered), sum(opened), sum(clicked), sum(bounced), sum(hard), sum(gone), sum(complained), sum(opens), sum(clicks)
      from (
        select campaign_id, workspace_id, app.half_hour(sent_at) as at,
          (before_sent is null)::int as sent, (delivered_at is not null)::int - (before_delivered is not null)::int as delivered,
          (opened_at is not null and before_opened is null)::int as opened, (clicked_at is not null and before_clicked is null)::int as clicked,
          (bounced_at is not null and before_bounced is null)::int as bounced,
          (bounced_at is not null and before_bounced is null and bounce_type = 'hard')::int as hard,
          (unsubscribed_at is not null and before_left is null)::int as gone, (complained_at is not null and before_complained is null)::int as complained,
          0 as opens, 0 as clicks
        from stamped where sent_at is not null
        union all
        select campaign_id, workspace_id, app.half_hour(at), 0, 0, 0, 0, 0, 0, 0, 0,
          (event = 'opened' and before_opened is null)::int, (event = 'clicked' and before_clicked is null)::int
        from stamped where event in ('opened', 'clicked')
      ) change group by 1, 2, 3
      on conflict (campaign_id, at) do update set sent = c.sent + excluded.sent, delivered = c.delivered + excluded.delivered,
        opened = c.opened + excluded.opened, clicked = c.clicked + excluded.clicked, bounced = c.bounced + excluded.bounced,
        hard_bounced = c.hard_bounced + excluded.hard_bounced, unsubscribed = c.unsubscribed + excluded.unsubscribed,
        complained = c.complained + excluded.complained, opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), by_device as (
      insert into public.heraldo_device_counts as c (campaign_id, workspace_id, day, device, browser, country, opens, clicks)
      select campaign_id, workspace_id, (at at time zone 'UTC')::date, coalesce(e ->> 'device', 'desktop'), coalesce(e ->> 'browser', 'Other'), '',
        count(*) filter (where event = 'opened'), count(*) filter (where event = 'clicked')
      from stamped where event in ('opened', 'clicked') group by 1, 2, 3, 4, 5, 6
      on conflict (campaign_id, day, device, browser, country) do update set opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), opened as (
      insert into public.heraldo_open_events (workspace_id, campaign_id, subscriber_id, opened_at, device, browser)
      select workspace_id, campaign_id, subscriber_id, at, e ->> 'device', e ->> 'browser' from stamped where event = 'opened'
    ), clicked as (
      insert into public.heraldo_link_clicks (workspace_id, campaign_id, subscriber_id, url, clicked_at, device, browser)
      select workspace_id, campaign_id, subscriber_id, left(e ->> 'url', 2000), at, e ->> 'device', e ->> 'browser' from stamped where event = 'clicked'
    ), fed as (
      insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, subscriber_email, detail, created_at)
      select s.workspace_id, case event when 'left' then 'unsubscribed' when 'failed' then 'bounced' else event end, c.name, s.email,
        case event when 'opened' then 'Opened it' when 'clicked' then 'Clicked ' || left(e ->> 'url', 200) when 'left' then 'Unsubscribed'
          when 'complained' then 'Reported it as spam' when 'replied' then 'Answered it' else coalesce(e ->> 'error', 'Could not be delivered') end, at
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event in ('clicked', 'left', 'complained', 'bounced', 'replied') or event = 'opened' and before_opened is null or event = 'failed' and e ? 'bounce'
    ), left_behind as (
      insert into public.heraldo_send_errors as o (id, workspace_id, subscriber_email, campaign_name, error_type, error_message, severity)
      select s.id, s.workspace_id, s.email, c.name, case event when 'uncertain' then 'uncertain' else 'refused' end, coalesce(e ->> 'error', ''),
        case event when 'uncertain' then 'high' else 'medium' end
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event = 'uncertain' or event = 'failed' and e ->> 'bounce' is distinct from 'hard'
      on conflict (id) do update set error_type = excluded.error_type, error_message = excluded.error_message,
        status = case when o.retry_count >= o.max_retries then 'failed' else 'pending' end
    ), mended as (
      update public.heraldo_send_errors o set status = 'resolved', resolved_at = now(),
        resolution = case s.event when 'sent' then 'It was sent after all.' else 'They had left by then.' end
      from stamped s where s.id = o.id and s.event in ('sent', 'dropped')
    ), reader as (
      update public.heraldo_subscribers r set
        unsubscribed_at = case when event in ('left', 'complained') then coalesce(r.unsubscribed_at, at) else r.unsubscribed_at end,
        lifecycle_stage = case event when 'complained' then 'churned' else r.lifecycle_stage end,
        bounce_type = coalesce(case when event in ('bounced', 'failed') then s.e ->> 'bounce' end, r.bounce_type)
      from stamped s where r.id = s.subscriber_id and (event in ('left', 'complained') or event in ('bounced', 'failed') and s.e ? 'bounce')
    )
    select l.mailing_id as job_id,
      count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status = 'waiting') as processed,
      count(*) filter (where s.event = 'sent') as sent,
      -- One that was sent again is no longer among them.
      count(*) filter (where s.event in ('failed', 'uncertain'))
        - count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status in ('failed', 'uncertain')) as failed,
      count(*) filter (where s.bounced_at is not null and s.before_bounced is null) as bounced,
      min(s.e ->> 'error') filter (where s.event = 'held') as trouble, bool_or(s.event = 'sent') as flows
    from stamped s join public.mail_letters l on l.id = s.id group by 1
  loop
    update public.heraldo_send_jobs set processed = processed + v.processed, sent = sent + v.sent, failed = failed + v.failed, bounced = bounced + v.bounced,
      error_message = case when v.trouble is not null then 'The mail server can''t be reached at the moment. This goes on by itself. ' || v.trouble
        when v.flows then null else error_message end
    where id = v.job_id and ((v.processed, v.sent, v.failed, v.bounced) <> (0, 0, 0, 0) or v.trouble is not null);
    perform app.heraldo_finish(v.job_id, (select has_more from public.mailings where id = v.job_id));
  end loop;
end $$;

create or replace function public.heraldo_retry_sends(p_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_error public.heraldo_send_errors;
  v_count int := 0;
begin
  for v_error in
    select * from public.heraldo_send_errors
    where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor')) and status in ('pending', 'failed') order by id for update
  loop
    if v_error.retry_count >= v_error.max_retries then continue; end if;
    update public.mail_letters l set status = 'waiting', due_at = now(), attempts = 0, error = null, fields = coalesce(l.fields, (
      select app.heraldo_fields(r, j.rules) from public.heraldo_sends s join public.heraldo_subscribers r on r.id = s.subscriber_id
      join public.heraldo_send_jobs j on j.id = l.mailing_id where s.id = l.id))
    where l.id = v_error.id and l.status in ('uncertain', 'failed');
    continue when not found;
    update public.mailings set status = 'active' where status = 'ended' and id = (select mailing_id from public.mail_letters where id = v_error.id);
    update public.heraldo_send_errors set status = 'retrying', retry_count = retry_count + 1, last_retry_at = now() where id = v_error.id;
    v_count := v_count + 1;
  end loop;
  if v_count = 0 then
    raise exception 'Nothing was sent again: each letter has a limit of retries.' using errcode = 'PT409';
  end if;
  perform public.wake_mail();
  return v_count;
end $$;

select app.offer('public.heraldo_retry_sends(uuid[])', 'authenticated');

create or replace function app.heraldo_join(p_audience public.heraldo_audiences, p_subscriber_ids uuid[]) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at)
  select p_audience.id, p_audience.workspace_id, id, case when not p_audience.double_optin then now() end
  from public.heraldo_subscribers where id = any (p_subscriber_ids) and workspace_id = p_audience.workspace_id
  on conflict do nothing;
  get diagnostics v_count = row_count;
  if p_audience.double_optin and v_count > 0 then
    -- One mailing asks them all, at the pace of the mail server.
    insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
    select p_audience.id, p_audience.workspace_id, 'heraldo-confirm', true, true, nullif(s.sender_name, ''), nullif(s.sender_email, ''),
      'Please confirm your subscription',
      '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: this list won''t write to you.</p>',
      nullif(concat_ws(E'\n', nullif(s.company_name, ''), nullif(s.company_address, '')), '')
    from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
    on conflict (id) do update set has_more = true, status = 'active';
    perform public.wake_mail();
  end if;
  return v_count;
end $$;
set check_function_bodies = on;
-- End of the functions.

update public.heraldo_send_jobs j set rules = app.heraldo_rules_of(c)
from public.heraldo_campaigns c where c.id = j.campaign_id and j.started_at is not null;

select app.announce('public.heraldo_send_errors');
