-- What mails cost when they were sent. Those that were sent before cost what was set until now.
create table public.heraldo_costs (
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  currency text not null,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  mails int not null,
  cost numeric not null,
  primary key (campaign_id, currency)
);
create index on public.heraldo_costs (workspace_id);
select app.protect_workspace('public.heraldo_costs');
revoke insert, update, delete on public.heraldo_costs from authenticated;
insert into public.heraldo_costs
select c.campaign_id, s.currency, c.workspace_id, sum(c.sent), sum(c.sent) * s.cost_per_mail
from public.heraldo_counts c join public.heraldo_settings s using (workspace_id)
where s.cost_per_mail is not null group by c.campaign_id, c.workspace_id, s.currency, s.cost_per_mail having sum(c.sent) > 0;

alter table public.heraldo_subscriber_daily_stats add column engagement_score numeric;

alter table public.heraldo_campaigns add column former_target text;
comment on column public.heraldo_campaigns.former_target is 'The name of the segment or audience that it went to, where that was deleted since.';
-- A campaign went out on the day on which its first readers got it.
alter table public.heraldo_campaigns disable trigger user;
update public.heraldo_campaigns c set sent_at = j.first_at from (
  select campaign_id, min(completed_at) as first_at from public.heraldo_send_jobs
  where started_at is not null and status in ('cancelled', 'completed') group by campaign_id having count(*) > 1
) j where j.campaign_id = c.id and j.first_at < c.sent_at;
alter table public.heraldo_campaigns enable trigger user;
update public.heraldo_send_jobs set total_recipients = processed where status in ('cancelled', 'failed') and total_recipients <> processed;

-- Domains that were written as "@example.com" stopped no mail.
alter table public.heraldo_suppressions disable trigger user;
delete from public.heraldo_suppressions s using public.heraldo_suppressions same
where s.entry_type <> 'ip' and s.value like '@%' and same.workspace_id = s.workspace_id and same.id <> s.id and ltrim(same.value, '@') = ltrim(s.value, '@')
  and (same.value not like '@%' and same.entry_type = 'domain' or same.value like '@%' and same.id < s.id);
update public.heraldo_suppressions set entry_type = 'domain', value = ltrim(value, '@') where entry_type <> 'ip' and value like '@%' and ltrim(value, '@') <> '';
alter table public.heraldo_suppressions enable trigger user;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.heraldo_follow_segment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Before the change, the table still has the former conditions.
  perform app.heraldo_watch(a, tg_when = 'BEFORE') from public.heraldo_automations a
  where workspace_id = new.workspace_id and status = 'active' and app.heraldo_awaited(a) = new.id::text;
  return new;
end $$;

create or replace function app.heraldo_keep_used() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_name text;
begin
  select name into v_name from public.heraldo_automations a
  where workspace_id = old.workspace_id and status = 'active' and (app.heraldo_awaited(a) = old.id::text or strpos(nodes::text, old.id::text) > 0) limit 1;
  if found then raise exception 'The automation “%” needs this. Change or pause it first.', v_name using errcode = 'PT409'; end if;
  if tg_table_name = 'heraldo_forms' then return old; end if;
  select name into v_name from public.heraldo_campaigns
  where old.id in (segment_id, audience_id) and status not in ('sent', 'archived') order by updated_at desc limit 1;
  if found then
    raise exception 'The campaign “%” can still go out to these readers. Archive it, or choose others there.', v_name using errcode = 'PT409';
  end if;
  update public.heraldo_campaigns set former_target = old.name, segment_id = null, audience_id = null where old.id in (segment_id, audience_id);
  return old;
end $$;

create or replace function app.heraldo_gap(p_campaign public.heraldo_campaigns) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where campaign_id = p_campaign.id order by requested_at desc limit 1;
  return case
    when p_campaign.channel <> 'email' then 'Only email campaigns can be sent.'
    when p_campaign.is_automatic then 'An automation sends this email.'
    when p_campaign.status not in ('draft', 'scheduled', 'sending', 'cancelled') then 'This campaign went out already.'
    when trim(coalesce(p_campaign.subject, '')) = '' then 'Write a subject line first.'
    when jsonb_array_length(app.list(p_campaign.content -> 'blocks')) = 0 then 'Write something first: the email is empty.'
    when p_campaign.former_target is not null and p_campaign.audience_id is null and p_campaign.segment_id is null
      then format('“%s”, whom this was for, no longer exists. Choose other readers.', p_campaign.former_target)
    when not exists (select from public.heraldo_settings where workspace_id = p_campaign.workspace_id
      and app.heraldo_company(workspace_id) is not null and trim(company_address) <> '')
      then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    -- Taking the request back doesn't undo that somebody else has to agree.
    when v_review.status <> 'approved' or v_review.id is null and p_campaign.needs_approval then 'A review was asked for, and nobody has approved it yet.'
    when v_review.approved_digest <> app.heraldo_reviewed_digest(p_campaign) then 'This changed after it was approved. Ask for another review.'
    else coalesce(app.heraldo_test_gap(p_campaign),
      (select app.filter_gap('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id))
  end;
end $$;

create or replace function public.heraldo_fail_job(p_job_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  update public.heraldo_send_jobs set status = 'failed', error_message = p_reason, completed_at = now(), total_recipients = 0
  where id = p_job_id and status in ('queued', 'preparing') returning * into v_job;
  if not found then return; end if;
  delete from app.heraldo_recipients where job_id = p_job_id;
  update public.heraldo_campaigns set status = case when sent_at is null then 'draft' else 'cancelled' end, schedule = null
  where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, false);
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'failed', 'Campaign not sent', p_reason);
end $$;

select app.offer('public.heraldo_fail_job(uuid,text)', 'service_role');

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
    when 'cancel' then v_to := case when v_job.started_at is null and v_campaign.sent_at is null then 'draft' else 'cancelled' end; v_label := 'Sending cancelled';
    when 'archive' then v_to := 'archived'; v_label := 'Campaign archived';
    when 'restore' then v_to := case when v_campaign.sent_at is null then 'draft'
      when (select status from public.heraldo_send_jobs where campaign_id = p_campaign_id order by created_at desc limit 1) in ('cancelled', 'failed') then 'cancelled'
      else 'sent' end; v_label := 'Campaign restored';
    else raise exception 'Invalid action' using errcode = '22023';
  end case;
  if p_action = 'pause' and v_job.status is distinct from 'sending' or p_action = 'resume' and v_job.status is distinct from 'paused'
    or p_action = 'cancel' and v_job.id is null or p_action = 'restore' and v_campaign.status <> 'archived' then
    raise exception 'This campaign has moved on meanwhile.' using errcode = 'PT409';
  end if;

  if p_action in ('pause', 'resume') then
    update public.heraldo_send_jobs set status = v_to, paused_at = case p_action when 'pause' then now() end, error_message = null where id = v_job.id;
    update public.mailings set status = case p_action when 'pause' then 'paused' else 'active' end where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    if p_action = 'resume' then perform public.wake_mail(); end if;
  elsif v_job.id is not null then
    -- Those on their way right now are answered for in a moment; nobody else was meant any more.
    update public.heraldo_send_jobs set status = 'cancelled', completed_at = now(), error_message = null, total_recipients = processed
      + (select count(*) from public.mail_letters where mailing_id = any (app.heraldo_mailings(v_job.id)) and status = 'sending') where id = v_job.id;
    update public.mailings set status = 'ended', has_more = false where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    delete from public.heraldo_sends s using public.mail_letters l where l.mailing_id = any (app.heraldo_mailings(v_job.id)) and l.status = 'waiting' and s.id = l.id;
    delete from public.mail_letters where mailing_id = any (app.heraldo_mailings(v_job.id)) and status = 'waiting';
    delete from app.heraldo_recipients where job_id = v_job.id;
    perform app.heraldo_end_plan(p_campaign_id, false);
  end if;
  -- What reached its first readers has gone out, however it ended.
  update public.heraldo_campaigns set status = v_to,
    sent_at = coalesce(sent_at, case when p_action in ('cancel', 'archive') and v_job.started_at is not null then now() end),
    schedule = case when v_to = 'draft' then null else schedule end where id = p_campaign_id;
  insert into public.heraldo_campaign_events (workspace_id, campaign_id, event_type, title, description, metadata)
  values (v_campaign.workspace_id, p_campaign_id, 'status_change', v_label, 'Status changed to ' || v_to,
    jsonb_build_object('action', p_action, 'new_status', v_to));
  return v_label;
end $$;

select app.offer('public.heraldo_change_campaign(uuid,text)', 'authenticated');

create or replace function public.heraldo_ask_for_review(
  p_campaign_id uuid, p_reviewer_email text default null, p_priority text default 'normal', p_notes text default null, p_checklist jsonb default '[]'
) returns public.heraldo_approvals language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_review public.heraldo_approvals;
  v_reviewer uuid;
  v_digest text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) and status in ('draft', 'scheduled');
  if not found then raise exception 'Only what hasn''t gone out can be reviewed, and an editor asks for it.' using errcode = '42501'; end if;
  if p_reviewer_email is not null then
    select m.user_id into v_reviewer from public.workspace_members m join public.profiles p on p.user_id = m.user_id
    where m.workspace_id = v_campaign.workspace_id and lower(p.email) = lower(trim(p_reviewer_email))
      and app.role_rank(m.role) >= app.role_rank('editor') and m.user_id <> auth.uid();
    if not found then raise exception 'The reviewer must be another editor of this workspace.' using errcode = 'PT409'; end if;
    if v_reviewer = any (v_campaign.writers) then
      raise exception '% wrote in this campaign, too. Ask somebody else.', app.person_label(v_reviewer) using errcode = 'PT409';
    end if;
  end if;
  v_digest := app.heraldo_reviewed_digest(v_campaign);
  -- Nobody needs to answer for an older text any more.
  delete from public.heraldo_approvals where campaign_id = p_campaign_id and status in ('pending', 'in_review') and asked_digest <> v_digest;
  update public.heraldo_campaigns set needs_approval = true where id = p_campaign_id;
  insert into public.heraldo_approvals (workspace_id, campaign_id, campaign_name, requested_by, requester_id, reviewer_id, reviewer_email, priority, submission_notes, checklist, asked_digest)
  values (v_campaign.workspace_id, p_campaign_id, v_campaign.name,
    coalesce((select display_name from public.profiles where user_id = auth.uid()), ''), auth.uid(), v_reviewer, lower(trim(p_reviewer_email)),
    p_priority, nullif(trim(p_notes), ''), app.list(p_checklist), v_digest)
  returning * into v_review;
  perform app.heraldo_tell(p_campaign_id, v_reviewer, 'review', 'Please review', v_review.submission_notes);
  return v_review;
end $$;

select app.offer('public.heraldo_ask_for_review(uuid,text,text,text,jsonb)', 'authenticated');

create or replace function app.heraldo_write_report(p_report public.heraldo_reports) returns void
language plpgsql security definer set search_path = '' as $$
declare v_data jsonb;
begin
  with campaign as (
    select c.id, c.name, c.status, c.type, c.channel, c.sent_at, c.created_at, coalesce(f.sent, 0) as sent, coalesce(f.delivered, 0) as delivered, coalesce(f.opened, 0) as opened,
      coalesce(f.clicked, 0) as clicked, coalesce(f.bounced, 0) as bounced, coalesce(f.unsubscribed, 0) as unsubscribed
    from public.heraldo_campaigns c
    left join public.heraldo_figures(p_report.workspace_id, nullif(p_report.campaign_ids, '{}'), p_report.date_range_start, p_report.date_range_end) f on f.campaign_id = c.id
    where c.workspace_id = p_report.workspace_id and (p_report.campaign_ids = '{}' or c.id = any (p_report.campaign_ids))
      and (f.sent > 0 or p_report.date_range_start is null and p_report.date_range_end is null)
    order by c.created_at desc limit 500
  ), total as (
    select coalesce(sum(sent), 0) as sent, coalesce(sum(delivered), 0) as delivered, coalesce(sum(opened), 0) as opened, coalesce(sum(clicked), 0) as clicked,
      coalesce(sum(bounced), 0) as bounced, coalesce(sum(unsubscribed), 0) as unsubscribed from campaign
  )
  select jsonb_build_object('generated_at', now(),
    'campaigns', (select coalesce(jsonb_agg(to_jsonb(c) - 'created_at' || app.heraldo_rates(c.sent, c.delivered, c.opened, c.clicked, c.bounced) order by c.created_at desc), '[]') from campaign c),
    'readers', app.heraldo_readers_at(p_report.workspace_id, p_report.date_range_end),
    'revenue', (select coalesce(jsonb_agg(r), '[]') from (
      select currency, sum(last_touch) as amount from public.heraldo_credits c
      where workspace_id = p_report.workspace_id and (p_report.campaign_ids = '{}' or campaign_id = any (p_report.campaign_ids))
        and coalesce(occurred_at >= p_report.date_range_start, true) and coalesce(occurred_at < p_report.date_range_end, true) group by 1 order by 1) r),
    'totals', (select to_jsonb(t) || app.heraldo_rates(t.sent, t.delivered, t.opened, t.clicked, t.bounced) from total t)) into v_data;
  update public.heraldo_reports set generated_data = v_data, last_generated_at = now() where id = p_report.id;
end $$;

create or replace function app.heraldo_readers_at(p_workspace_id uuid, p_end timestamptz) returns jsonb
language sql stable security definer set search_path = '' as $$
  with day as (
    select (now() at time zone zone)::date as today, ((p_end - interval '1 second') at time zone zone)::date as last from app.workspace_zone(p_workspace_id) zone
  )
  select case when last < today then jsonb_build_object(
      'subscribers', (select total_subscribers from public.heraldo_list_days(p_workspace_id, today - last) d where d.date = last),
      'engagement_score', (select engagement_score from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id and date = last))
    else (select jsonb_build_object('subscribers', (select sum((stage ->> 'count')::int - (stage ->> 'left')::int) from jsonb_array_elements(figures -> 'stages') stage),
      'engagement_score', figures #> '{grades,average}') from public.heraldo_audience_figures where workspace_id = p_workspace_id) end
  from day
$$;

create or replace function app.heraldo_finish(p_job_id uuid, p_has_more boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  if p_has_more or exists (select from public.mail_letters where mailing_id = any (app.heraldo_mailings(p_job_id)) and status in ('waiting', 'sending'))
    or exists (select from public.heraldo_ab_tests where job_id = p_job_id and status in ('running', 'paused')) then return; end if;
  update public.heraldo_send_jobs set status = 'completed', completed_at = now(), total_recipients = processed, error_message = null
  where id = p_job_id and status = 'sending' returning * into v_job;
  if not found then return; end if;
  update public.mailings set status = 'ended', has_more = false where id = any (app.heraldo_mailings(p_job_id));
  delete from app.heraldo_recipients where job_id = p_job_id;
  update public.heraldo_campaigns set status = 'sent', sent_at = coalesce(sent_at, now()) where id = v_job.campaign_id;
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'sent', 'Campaign sent',
    format('%s of %s readers got it.', v_job.sent, v_job.processed));
  perform app.tell_webhooks('heraldo', v_job.workspace_id, 'campaign.sent', jsonb_build_object('campaign', jsonb_build_object('id', id, 'name', name), 'sent', v_job.sent))
  from public.heraldo_campaigns where id = v_job.campaign_id;
end $$;

create or replace function app.heraldo_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e
      from jsonb_array_elements(p_events) e
    ), leaving as (
      -- By however many old mails somebody says so, they leave once, until they come back.
      select distinct on (coalesce(s.subscriber_id, s.id)) s.id from event join public.heraldo_sends s on s.id = event.id
      where event = 'left' and not exists (
        select from public.heraldo_sends other join public.heraldo_subscribers r on r.id = other.subscriber_id
        where other.subscriber_id = s.subscriber_id and other.id <> s.id and other.unsubscribed_at is not null and r.unsubscribed_at < now())
      order by coalesce(s.subscriber_id, s.id), at
    ), known as (
      select event.*, s.sent_at as before_sent, s.delivered_at as before_delivered, s.opened_at as before_opened,
        s.clicked_at as before_clicked, s.bounced_at as before_bounced, s.unsubscribed_at as before_left, s.complained_at as before_complained,
        s.status as before_status
      from event join public.heraldo_sends s on s.id = event.id where event <> 'left' or s.id in (select id from leaving)
    ), stamped as (
      update public.heraldo_sends s set
        status = case when event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then event else status end,
        -- A quick reader is noted before the mail server's own answer, and proves it.
        sent_at = coalesce(s.sent_at, case when event in ('sent', 'opened', 'clicked', 'left', 'complained') or event = 'failed' and e ? 'bounce' then at end),
        delivered_at = case when event = 'sent' or s.sent_at is null and event in ('opened', 'clicked', 'left', 'complained') then at
          when event <> 'bounced' then s.delivered_at end,
        opened_at = coalesce(s.opened_at, case when event = 'opened' then at end),
        clicked_at = coalesce(s.clicked_at, case when event = 'clicked' then at end),
        bounced_at = coalesce(s.bounced_at, case when event in ('bounced', 'failed') and e ? 'bounce' then at end),
        bounce_type = coalesce(s.bounce_type, case when event in ('bounced', 'failed') then e ->> 'bounce' end),
        unsubscribed_at = coalesce(s.unsubscribed_at, case when event = 'left' then at end),
        left_by = coalesce(s.left_by, case when event = 'left' then e ->> 'by' end),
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
          -- Some open a mail before the sender has said that it went out. With that, it is counted.
          (opened_at is not null and (before_opened is null or before_sent is null))::int as opened,
          (clicked_at is not null and (before_clicked is null or before_sent is null))::int as clicked,
          (bounced_at is not null and (before_bounced is null or before_sent is null))::int as bounced,
          (bounced_at is not null and (before_bounced is null or before_sent is null) and bounce_type = 'hard')::int as hard,
          (unsubscribed_at is not null and (before_left is null or before_sent is null))::int as gone,
          (complained_at is not null and (before_complained is null or before_sent is null))::int as complained,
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
    ), spent as (
      -- A mail costs what it did when it was sent, whatever the next ones cost.
      insert into public.heraldo_costs as c (campaign_id, currency, workspace_id, mails, cost)
      select s.campaign_id, p.currency, p.workspace_id, count(*), count(*) * p.cost_per_mail
      from stamped s join public.heraldo_settings p on p.workspace_id = s.workspace_id
      where s.sent_at is not null and s.before_sent is null and p.cost_per_mail is not null group by s.campaign_id, p.workspace_id
      on conflict (campaign_id, currency) do update set mails = c.mails + excluded.mails, cost = c.cost + excluded.cost
    ), tried as (
      update public.heraldo_ab_variants a set sends = a.sends + t.sent, opens = a.opens + t.opened, clicks = a.clicks + t.clicked,
        bounces = a.bounces + t.bounced, unsubscribes = a.unsubscribes + t.gone
      from (
        select variant_id, count(*) filter (where sent_at is not null and before_sent is null) as sent,
          count(*) filter (where opened_at is not null and before_opened is null) as opened, count(*) filter (where clicked_at is not null and before_clicked is null) as clicked,
          count(*) filter (where bounced_at is not null and before_bounced is null) as bounced, count(*) filter (where unsubscribed_at is not null and before_left is null) as gone
        from stamped where variant_id is not null group by 1
      ) t where a.id = t.variant_id
    ), by_device as (
      insert into public.heraldo_device_counts as c (campaign_id, workspace_id, day, device, browser, country, opens, clicks)
      select campaign_id, workspace_id, (at at time zone app.workspace_zone(workspace_id))::date, coalesce(e ->> 'device', 'Unknown'), coalesce(e ->> 'browser', 'Unknown'), coalesce(e ->> 'country', ''),
        count(*) filter (where event = 'opened'), count(*) filter (where event = 'clicked')
      from stamped where event in ('opened', 'clicked') group by 1, 2, 3, 4, 5, 6
      on conflict (campaign_id, day, device, browser, country) do update set opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), opened as (
      insert into public.heraldo_open_events (workspace_id, campaign_id, subscriber_id, opened_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped where event = 'opened'
    ), clicked as (
      insert into public.heraldo_link_clicks (workspace_id, campaign_id, subscriber_id, url, clicked_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, left(e ->> 'url', 2000), at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped where event = 'clicked'
    ), fed as (
      insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, subscriber_email, detail, created_at)
      select s.workspace_id, case event when 'left' then 'unsubscribed' when 'failed' then 'bounced' else event end, c.name, s.email,
        case event when 'opened' then 'Opened it' when 'clicked' then 'Clicked ' || left(e ->> 'url', 200) when 'left' then 'Unsubscribed'
          when 'complained' then 'Reported it as spam' when 'replied' then 'Answered it' else coalesce(e ->> 'error', 'Could not be delivered') end, at
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event in ('clicked', 'bounced', 'replied') or event = 'opened' and before_opened is null or event = 'failed' and e ? 'bounce'
        -- However often somebody presses it.
        or event = 'left' and before_left is null or event = 'complained' and before_complained is null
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
    select app.heraldo_job_of(l.mailing_id) as job_id,
      count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status = 'waiting') as processed,
      count(*) filter (where s.event = 'sent') as sent,
      -- One that was sent again is no longer among them.
      count(*) filter (where s.event in ('failed', 'uncertain'))
        - count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status in ('failed', 'uncertain')) as failed,
      count(*) filter (where s.bounced_at is not null and s.before_bounced is null) as bounced,
      bool_or(s.event = 'complained') as complained, min(s.e ->> 'error') filter (where s.event = 'held') as trouble, bool_or(s.event = 'sent') as flows
    from stamped s join public.mail_letters l on l.id = s.id group by 1
  loop
    update public.heraldo_send_jobs set processed = processed + v.processed, sent = sent + v.sent, failed = failed + v.failed, bounced = bounced + v.bounced,
      error_message = case when v.trouble is not null then 'The mail server can''t be reached at the moment. This goes on by itself. ' || v.trouble
        when v.flows and error_message <> app.heraldo_full_day() then null else error_message end
    where id = v.job_id and ((v.processed, v.sent, v.failed, v.bounced) <> (0, 0, 0, 0) or v.trouble is not null);
    perform app.heraldo_finish(v.job_id, (select has_more from public.mailings where id = v.job_id));
    -- A young domain is looked after at once, before it is known for this.
    if v.bounced > 0 or v.complained then
      perform app.heraldo_watch_domains(workspace_id) from public.heraldo_send_jobs where id = v.job_id;
    end if;
  end loop;
end $$;

create or replace function app.heraldo_guard_suppression() returns trigger language plpgsql set search_path = '' as $$
begin
  new.value := lower(trim(new.value));
  if new.entry_type = 'email' and new.value like '@%' then new.entry_type := 'domain'; end if;
  if new.entry_type = 'domain' then new.value := ltrim(new.value, '@'); end if;
  if current_user = 'authenticated' and (case new.entry_type when 'email' then not app.is_address(new.value)
    when 'domain' then new.value !~ '^[^[:space:][:punct:]]([^[:space:][:punct:]]|[-.])*\.([^[:space:][:punct:]]|-)+$' else false end) then
    raise exception '“%” is no %.', new.value, case new.entry_type when 'email' then 'e-mail address' else 'domain, such as example.com' end using errcode = 'PT422';
  end if;
  return new;
end $$;

create or replace function public.heraldo_daily(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_known_until constant date := (select max(date) from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id);
begin
  -- How keenly a list reads is known of the day that has just ended alone.
  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes, engagement_score)
  select p_workspace_id, d.*, case when date = today - 1 then (
    select (figures #>> '{grades,average}')::numeric from public.heraldo_audience_figures where workspace_id = p_workspace_id) end
  from public.heraldo_list_days(p_workspace_id, 90) d, lateral (select (now() at time zone app.workspace_zone(p_workspace_id))::date as today) t
  where date < today on conflict (workspace_id, date) do nothing;
  perform app.heraldo_report(p_workspace_id, v_known_until);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_visits where hour < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');

create or replace function app.heraldo_field_uses(p_field public.heraldo_custom_fields) returns text
language sql stable security definer set search_path = '' as $$
  with place as (
    select 1 as n, format('the email “%s”', name) as text from public.heraldo_campaigns
    where workspace_id = p_field.workspace_id and status not in ('sent', 'archived')
      and concat_ws(' ', subject, preheader, content, ab_config) ~ format('\{\{\s*%s\s*\}\}', p_field.name)
    union all
    select 2, format('the form “%s”', name) from public.heraldo_forms where workspace_id = p_field.workspace_id and fields::jsonb ? p_field.name
    union all
    select 3, format('the segment “%s”', name) from public.heraldo_segments
    where workspace_id = p_field.workspace_id and strpos(conditions::text, format('"custom_fields.%s"', p_field.name)) > 0
    union all
    select 4, format('the rule “%s”', name) from public.heraldo_dynamic_content_rules
    where workspace_id = p_field.workspace_id and condition_field = 'custom_fields.' || p_field.name
    union all
    select 5, format('%s readers', count(*)) from public.heraldo_subscribers
    where workspace_id = p_field.workspace_id and custom_fields ? p_field.name having count(*) > 0
  )
  select case when count(*) > 3 then format('%s and %s more places', string_agg(text, ', ') filter (where row <= 3), count(*) - 3) else string_agg(text, ', ') end
  from (select text, row_number() over (order by n, text) as row from place) p
$$;

create or replace function app.heraldo_guard_field() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_uses text;
begin
  if tg_op = 'UPDATE' then
    raise exception 'A field keeps its name in emails: readers and segments hold it. Change its label instead.' using errcode = 'PT409';
  end if;
  v_uses := app.heraldo_field_uses(old);
  if v_uses is not null then
    raise exception '“%” is still used by %.', old.label, v_uses using errcode = 'PT409';
  end if;
  return old;
end $$;

create or replace function public.heraldo_empty_field(p_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_field public.heraldo_custom_fields;
  v_count int;
begin
  select * into v_field from public.heraldo_custom_fields where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  update public.heraldo_subscribers set custom_fields = custom_fields - v_field.name
  where id in (select id from public.heraldo_subscribers where workspace_id = v_field.workspace_id and custom_fields ? v_field.name limit 500);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.heraldo_empty_field(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger let_in before update of conditions on public.heraldo_segments
  for each row when (new.conditions <> old.conditions) execute function app.heraldo_follow_segment();
create trigger take_in after update of conditions on public.heraldo_segments
  for each row when (new.conditions <> old.conditions) execute function app.heraldo_follow_segment();
create trigger keep_name before update of name on public.heraldo_custom_fields
  for each row when (new.name <> old.name) execute function app.heraldo_guard_field();
create trigger keep_used before delete on public.heraldo_custom_fields
  for each row when (current_user = 'authenticated') execute function app.heraldo_guard_field();
create trigger guard_suppression before insert or update of entry_type, value on public.heraldo_suppressions
  for each row execute function app.heraldo_guard_suppression();
