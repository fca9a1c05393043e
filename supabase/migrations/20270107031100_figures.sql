-- Marketing: know what a newsletter brought, and land in the inbox.

-- Days and months of shared figures are the workspace's.
alter table public.workspaces add column if not exists timezone text not null default 'UTC';
grant update (timezone) on public.workspaces to authenticated;

-- ---------------------------------------------------------------- readers

-- How somebody came in: by hand, with a file, by a form.
alter table public.heraldo_subscribers add column source text not null default 'manual';
-- What one mail costs. Nothing can be said of a return without it.
alter table public.heraldo_settings
  add column cost_per_mail numeric check (cost_per_mail >= 0),
  add column currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$');

-- Everything that is counted about one reader, renewed daily, so that no view goes through a million sends.
create table public.heraldo_reader_figures (
  subscriber_id uuid primary key references public.heraldo_subscribers (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  sends int not null default 0,
  opens int not null default 0,
  clicks int not null default 0,
  bounces int not null default 0,
  leaves int not null default 0,
  last_sent_at timestamptz,
  last_engaged_at timestamptz,
  -- Mails of the last 90 days that were opened or clicked.
  frequency int not null default 0,
  score int not null default 0,
  open_score int not null default 0,
  click_score int not null default 0,
  recency_score int not null default 0,
  frequency_score int not null default 0,
  -- What follows is empty for whoever was never written to: nobody is judged by what they didn't get.
  grade text,
  trend text,
  segment text,
  risk int,
  risk_level text,
  engagement_trend text,
  days_to_churn int,
  -- With how many kinds of device they read.
  devices int not null default 0
);
create index on public.heraldo_reader_figures (workspace_id, score desc, subscriber_id);
create index on public.heraldo_reader_figures (workspace_id, risk desc nulls last, subscriber_id);
select app.protect_workspace('public.heraldo_reader_figures');

-- The same for the whole list, each part by its name.
create table public.heraldo_audience_figures (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  figures jsonb not null default '{}',
  counted_at timestamptz not null default now()
);
select app.protect_workspace('public.heraldo_audience_figures');
revoke insert, update, delete on public.heraldo_reader_figures, public.heraldo_audience_figures from authenticated;

-- How somebody left: by their mail program's own button, or on their page.
alter table public.heraldo_sends add column left_by text;
create index who_left on public.heraldo_sends (workspace_id, coalesce(unsubscribed_at, complained_at)) where coalesce(unsubscribed_at, complained_at) is not null;
create index on public.heraldo_sends (workspace_id, bounced_at) where bounced_at is not null;
create index on public.heraldo_open_events (workspace_id, opened_at);
create index on public.heraldo_link_clicks (workspace_id, clicked_at);
create index on public.heraldo_events (workspace_id, occurred_at) where amount is not null;
create index on public.heraldo_audience_subscribers (workspace_id, joined_at) where form_id is not null;

-- ---------------------------------------------------------------- tests of subject lines

create table public.heraldo_ab_tests (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  job_id uuid not null unique references public.heraldo_send_jobs (id) on delete cascade,
  name text not null,
  test_type text not null default 'subject',
  status text not null default 'running' check (status in ('draft', 'running', 'paused', 'completed')),
  winner_criteria text not null default 'open_rate' check (winner_criteria in ('open_rate', 'click_rate')),
  test_sample_percent int not null default 50,
  test_duration_hours int not null default 4,
  started_at timestamptz not null default now(),
  -- When the better one goes to everybody else, known once the last mail of the test is written.
  ends_at timestamptz,
  completed_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.heraldo_ab_tests (workspace_id, created_at desc);
create index on public.heraldo_ab_tests (campaign_id);
select app.protect_workspace('public.heraldo_ab_tests');

create table public.heraldo_ab_variants (
  -- Also the id of the mailing that carries its letters.
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  test_id uuid not null references public.heraldo_ab_tests (id) on delete cascade,
  variant_label text not null,
  subject text not null,
  sends int not null default 0,
  opens int not null default 0,
  clicks int not null default 0,
  bounces int not null default 0,
  unsubscribes int not null default 0,
  -- What everybody else gets. A tie sends the first and names no winner.
  is_chosen boolean not null default false,
  is_winner boolean not null default false,
  unique (test_id, variant_label)
);
create index on public.heraldo_ab_variants (workspace_id);
select app.protect_workspace('public.heraldo_ab_variants');
revoke insert, update, delete on public.heraldo_ab_tests, public.heraldo_ab_variants from authenticated;

-- Set for those who took part in the test; what the others got says nothing about it.
alter table public.heraldo_sends add column variant_id uuid references public.heraldo_ab_variants (id) on delete set null;
create index on public.heraldo_sends (variant_id) where variant_id is not null;

alter table public.heraldo_send_jobs
  -- How many of a test are still to be written to.
  add column test_left int not null default 0,
  -- A test begins anywhere in the list, and goes on from its top once it has reached the end.
  add column has_turned boolean not null default false,
  -- The least scores by which readers are taken one after the other. Where a day has a limit, the keenest come first.
  add column waves int[] not null default '{0}';

-- ---------------------------------------------------------------- senders and their domains

create table public.heraldo_sender_identities (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  from_name text not null check (trim(from_name) <> ''),
  from_email text not null check (from_email = lower(trim(from_email)) and from_email ~ '^[^\s@]+@[^\s@]+$'),
  reply_to_email text,
  notes text,
  is_default boolean not null default false,
  status text not null default 'pending' check (status in ('pending', 'verified', 'failed')),
  verified_at timestamptz,
  verification_method text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_sender_identities (workspace_id);
create unique index one_default_sender on public.heraldo_sender_identities (workspace_id) where is_default;
select app.touches('public.heraldo_sender_identities');
select app.protect_workspace('public.heraldo_sender_identities');

-- The code that was mailed to an address, as a digest.
create table app.heraldo_sender_codes (
  identity_id uuid primary key references public.heraldo_sender_identities (id) on delete cascade,
  email text not null,
  digest text not null,
  tries int not null default 0,
  expires_at timestamptz not null default now() + interval '1 hour'
);

create table public.heraldo_domain_reputation (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  domain text not null check (domain = lower(trim(domain)) and domain ~ '^[a-z0-9]([a-z0-9-]*[a-z0-9])?(\.[a-z0-9]([a-z0-9-]*[a-z0-9])?)+$'),
  -- Empty until something was sent from it.
  reputation_score int check (reputation_score between 0 and 100),
  spf_status text not null default 'unknown' check (spf_status in ('pass', 'fail', 'unknown')),
  dkim_status text not null default 'unknown' check (dkim_status in ('pass', 'fail', 'unknown')),
  dmarc_status text not null default 'unknown' check (dmarc_status in ('pass', 'fail', 'unknown')),
  blacklist_count int not null default 0,
  blacklists text[] not null default '{}',
  warmup_status text not null default 'not_started' check (warmup_status in ('not_started', 'warming', 'paused', 'completed')),
  warmup_started_at timestamptz,
  warmup_day int not null default 0,
  -- The date on which that day was, and the plan that gives its limit.
  warmup_on date,
  plan_id uuid,
  -- The most mails of a day. None means as many as the server takes.
  daily_send_limit int,
  checked_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, domain)
);
select app.touches('public.heraldo_domain_reputation');
select app.protect_workspace('public.heraldo_domain_reputation', 'viewer', 'admin');
revoke insert, update on public.heraldo_domain_reputation from authenticated;
grant insert (workspace_id, domain) on public.heraldo_domain_reputation to authenticated;

create table public.heraldo_warmup_plans (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  sender_domain text not null check (sender_domain = lower(trim(sender_domain)) and sender_domain <> ''),
  sender_ip text,
  strategy text not null default 'linear',
  start_date date not null default (now() at time zone 'UTC')::date,
  total_days int not null default 30 check (total_days between 1 and 365),
  daily_volume_start int not null default 50 check (daily_volume_start between 1 and 10000000),
  daily_volume_target int not null default 5000 check (daily_volume_target between 1 and 10000000),
  bounce_rate_threshold numeric not null default 5 check (bounce_rate_threshold between 0 and 100),
  complaint_rate_threshold numeric not null default 0.1 check (complaint_rate_threshold between 0 and 100),
  auto_pause_on_threshold boolean not null default true,
  notes text,
  status text not null default 'draft' check (status in ('draft', 'active', 'paused', 'completed', 'failed')),
  day_logs jsonb not null default '[]',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_warmup_plans (workspace_id);
create unique index one_active_plan on public.heraldo_warmup_plans (workspace_id, sender_domain) where status in ('active', 'paused');
select app.touches('public.heraldo_warmup_plans');
select app.protect_workspace('public.heraldo_warmup_plans', 'viewer', 'admin');

-- Where a test mail landed, as somebody saw it.
create table public.heraldo_placement_tests (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  campaign_id uuid,
  provider text not null,
  placement text not null check (placement in ('inbox', 'promotions', 'spam', 'missing')),
  auth_passed boolean not null default true,
  notes text,
  tested_at timestamptz not null default now(),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  foreign key (campaign_id, workspace_id) references public.heraldo_campaigns (id, workspace_id) on delete set null (campaign_id)
);
create index on public.heraldo_placement_tests (workspace_id, tested_at desc);
create index on public.heraldo_placement_tests (campaign_id);
select app.protect_workspace('public.heraldo_placement_tests');

-- ---------------------------------------------------------------- money

-- What each purchase counts for the campaigns that led to it, by each way to divide it.
create table public.heraldo_credits (
  event_id uuid not null references public.heraldo_events (id) on delete cascade,
  campaign_id uuid not null references public.heraldo_campaigns (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  currency text not null,
  occurred_at timestamptz not null,
  last_touch numeric not null,
  first_touch numeric not null,
  linear numeric not null,
  primary key (event_id, campaign_id)
);
create index on public.heraldo_credits (workspace_id, occurred_at);
create index on public.heraldo_credits (campaign_id);
select app.protect_workspace('public.heraldo_credits');
revoke insert, update, delete on public.heraldo_credits from authenticated;

-- ---------------------------------------------------------------- what must be shown to an inspector

create table public.heraldo_compliance_log (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  event_type text not null check (trim(event_type) <> ''),
  category text not null default 'general',
  severity text not null default 'info',
  subscriber_email text,
  campaign_name text,
  description text not null check (trim(description) <> ''),
  regulation text,
  metadata jsonb not null default '{}',
  resolved boolean not null default false,
  resolved_at timestamptz,
  resolved_by text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.heraldo_compliance_log (workspace_id, created_at desc, id);
select app.protect_workspace('public.heraldo_compliance_log');
revoke insert, update on public.heraldo_compliance_log from authenticated;
grant insert (workspace_id, event_type, category, severity, subscriber_email, campaign_name, description, regulation, metadata, created_by)
  on public.heraldo_compliance_log to authenticated;
create policy admins_delete on public.heraldo_compliance_log as restrictive for delete to authenticated
  using (workspace_id = any ((select app.my_workspaces('admin'))::uuid[]));

-- ---------------------------------------------------------------- reports and files

create table public.heraldo_reports (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  description text,
  report_type text not null default 'campaigns',
  date_range_start timestamptz,
  date_range_end timestamptz,
  campaign_ids uuid[] not null default '{}',
  config jsonb not null default '{}' check (jsonb_typeof(config) = 'object'),
  generated_data jsonb,
  last_generated_at timestamptz,
  is_scheduled boolean not null default false,
  -- Each morning, each Monday, or on the first of each month.
  schedule_cron text check (schedule_cron in ('0 8 * * *', '0 8 * * 1', '0 8 1 * *')),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.heraldo_reports (workspace_id, created_at desc);
select app.touches('public.heraldo_reports');
select app.protect_workspace('public.heraldo_reports');
revoke insert, update on public.heraldo_reports from authenticated;
grant insert (id, workspace_id, name, description, report_type, date_range_start, date_range_end, campaign_ids, config, is_scheduled, schedule_cron, created_by)
  on public.heraldo_reports to authenticated;
grant update (name, description, report_type, date_range_start, date_range_end, campaign_ids, config, is_scheduled, schedule_cron)
  on public.heraldo_reports to authenticated;

create table public.heraldo_exports (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  export_type text not null check (export_type in ('subscribers', 'campaigns', 'sends', 'segments', 'audiences')),
  format text not null default 'csv' check (format in ('csv', 'json')),
  status text not null default 'pending' check (status in ('pending', 'processing', 'completed', 'failed')),
  total_rows int not null default 0,
  file_size bigint,
  file_name text,
  -- The file lies in the store in so many pieces: "<workspace>/<export>/1" and so on.
  parts int not null default 0,
  error_message text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  completed_at timestamptz
);
create index on public.heraldo_exports (workspace_id, created_at desc);
select app.protect_workspace('public.heraldo_exports');
revoke insert, update on public.heraldo_exports from authenticated;
grant insert (workspace_id, export_type, format, created_by) on public.heraldo_exports to authenticated;
select app.offer_bucket('heraldo-exports', 'workspace');

select app.announce('public.heraldo_audience_figures', 'public.heraldo_exports', 'public.heraldo_domain_reputation', 'public.heraldo_ab_tests');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_check_campaign(uuid);

drop function heraldo_figures(uuid,uuid[],timestamp with time zone);

drop function heraldo_reader_history(uuid);

create or replace function public.note_letters(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e
    ), settled as (
      update public.mail_letters l set
        status = case event when 'held' then 'waiting' when 'later' then case when attempts < 6 then 'waiting' else 'failed' end else event end,
        attempts = attempts - (event = 'held')::int,
        due_at = case event
          when 'held' then now() + interval '2 minutes'
          when 'later' then now() + interval '5 minutes' * power(3, attempts - 1)
          else now() end,
        error = e ->> 'error',
        fields = case when event in ('sent', 'failed', 'dropped') then null else fields end
      from event
      where l.id = event.id and l.status in ('waiting', 'sending')
        and event in ('sent', 'later', 'held', 'failed', 'uncertain', 'dropped')
      returning l.mailing_id, l.email, case when event = 'later' then l.status else event end as event, e
    ), echoed as (
      update public.mail_letters l set echoes = echoes + 1
      from (select distinct on (id) * from event) event
      -- A reader's program may load a picture again and again.
      where l.id = event.id and event in ('opened', 'clicked', 'bounced', 'complained', 'left', 'replied', 'arrived')
        and (echoes < 200 or event in ('complained', 'left'))
      returning l.mailing_id, l.email, event, e
    ), known as (
      select * from settled where event <> 'waiting' union all select * from echoed
    ), suppressed as (
      insert into public.heraldo_suppressions as s (workspace_id, value, reason, source)
      select distinct on (1, 2) m.workspace_id, lower(trim(k.email)),
        case k.event when 'left' then 'unsubscribed' when 'complained' then 'complaint' else 'hard_bounce' end,
        case when k.event in ('left', 'complained') then 'reader' else 'delivery' end
      from known k join public.mailings m on m.id = k.mailing_id
      where k.event in ('left', 'complained') or k.event in ('failed', 'bounced') and k.e ->> 'bounce' = 'hard'
      on conflict (workspace_id, entry_type, value) do update
        set reason = excluded.reason, source = excluded.source, expires_at = null
        where excluded.source = 'reader'
    )
    select m.app, jsonb_agg(k.e || jsonb_build_object('event', k.event)) as events
    from known k join public.mailings m on m.id = k.mailing_id
    group by m.app
  loop
    begin
      perform public.tell_of_letters(v.app, v.events);
    exception when others then
      -- What became of the letters is written down either way; the app hears of it later.
      raise warning '% could not be told of its letters: %', v.app, sqlerrm;
      perform public.schedule_work('tell-of-letters', to_jsonb(v), now() + interval '1 minute');
    end;
  end loop;
end $$;

select app.offer('public.note_letters(jsonb)', 'service_role');

create or replace function app.heraldo_digest(p_campaign public.heraldo_campaigns) returns text
language sql immutable set search_path = '' as $$
  select md5(jsonb_build_array(p_campaign.subject, p_campaign.preheader, p_campaign.content, p_campaign.audience_id, p_campaign.segment_id, p_campaign.tags)::text)
    || coalesce(md5(p_campaign.ab_config::text), '')
$$;

create or replace function app.heraldo_sender_digest(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((select md5(jsonb_build_array(sender_name, sender_email, reply_to, company_name, company_address)::text)
    from public.heraldo_settings where workspace_id = p_workspace_id), '')
    || coalesce((select md5(jsonb_build_array(from_name, from_email, reply_to_email)::text)
      from public.heraldo_sender_identities where workspace_id = p_workspace_id and is_default), '')
$$;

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
    when not exists (select from public.heraldo_settings where workspace_id = p_campaign.workspace_id
      and trim(company_name) <> '' and trim(company_address) <> '')
      then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    when v_review.status <> 'approved' then 'A review was asked for, and nobody has approved it yet.'
    when v_review.approved_digest <> app.heraldo_reviewed_digest(p_campaign) then 'This changed after it was approved. Ask for another review.'
    else coalesce(app.heraldo_test_gap(p_campaign),
      (select app.filter_gap('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id))
  end;
end $$;

create or replace function public.heraldo_check_campaign(p_campaign_id uuid) returns table (recipients int, gap text, per_day int, domain text)
language sql stable security definer set search_path = '' as $$
  select app.heraldo_count_readers(c), app.heraldo_gap(c), d.daily_send_limit, d.domain
  from public.heraldo_campaigns c left join public.heraldo_domain_reputation d
    on d.workspace_id = c.workspace_id and d.domain = split_part((select from_email from public.heraldo_sender(c.workspace_id)), '@', 2)
  where c.id = p_campaign_id and c.workspace_id = any (app.my_workspaces())
$$;

select app.offer('public.heraldo_check_campaign(uuid)', 'authenticated');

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
    conditions = (select conditions from public.heraldo_segments where id = v_campaign.segment_id),
    total_recipients = app.heraldo_count_readers(v_campaign),
    waves = case when exists (
      select from public.mail_senders s where s.workspace_id = v_job.workspace_id and s.per_day is not null
        and s.address = split_part(lower(p_mailing ->> 'from_email'), '@', 2)) then '{80,60,40,20,0}' else '{0}'::int[] end
  where id = p_job_id returning * into v_job;
  perform app.heraldo_begin_test(v_job, v_campaign);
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
    update public.heraldo_send_jobs set status = v_to, paused_at = case p_action when 'pause' then now() end where id = v_job.id;
    update public.mailings set status = case p_action when 'pause' then 'paused' else 'active' end where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    if p_action = 'resume' then perform public.wake_mail(); end if;
  elsif v_job.id is not null then
    update public.heraldo_send_jobs set status = 'cancelled', completed_at = now() where id = v_job.id;
    update public.mailings set status = 'ended', has_more = false where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    delete from public.heraldo_sends s using public.mail_letters l where l.mailing_id = any (app.heraldo_mailings(v_job.id)) and l.status = 'waiting' and s.id = l.id;
    delete from public.mail_letters where mailing_id = any (app.heraldo_mailings(v_job.id)) and status = 'waiting';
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

create or replace function app.heraldo_log_suppressed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, severity, subscriber_email, description, created_by)
  select workspace_id,
    case when reason = 'complaint' then 'complaint_received' when source = 'reader' then 'unsubscribe_processed' when reason like '%bounce' then 'bounce_suppression' else 'opt_out' end,
    case when reason = 'complaint' then 'complaint' when source = 'reader' then 'consent' else 'suppression' end,
    case when reason = 'complaint' then 'warning' else 'info' end, case entry_type when 'email' then value end,
    case when reason = 'complaint' then 'Reported a newsletter as spam, and gets none any more.' when source = 'reader' then 'Left by themselves, and gets no newsletter any more.'
      when reason like '%bounce' then 'The address doesn''t work, and is no longer written to.' else format('%s was put on the list of those who aren''t written to.', value) end, auth.uid()
  from changed where coalesce(expires_at > now(), true);
  return null;
end $$;

create or replace function app.heraldo_log_lifted() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, subscriber_email, description, created_by)
  select c.workspace_id, 'opt_in', case when source = 'reader' then 'consent' else 'suppression' end, case entry_type when 'email' then value end,
    case when source = 'reader' then 'Came back by their own choice.' else format('%s can be written to again.', value) end, auth.uid()
  from changed c join public.workspaces w on w.id = c.workspace_id;
  return null;
end $$;

create or replace function app.heraldo_log_confirmed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, subscriber_email, description)
  select new.workspace_id, 'consent_given', 'consent', r.email, format('Confirmed that they want “%s”.', a.name)
  from public.heraldo_subscribers r, public.heraldo_audiences a where r.id = new.subscriber_id and a.id = new.audience_id;
  return null;
end $$;

create or replace function app.heraldo_log_forgotten() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, description, created_by)
  select c.workspace_id, 'data_deletion_request', 'data_rights', format('%s deleted with everything known of them.', case count(*) when 1 then 'One reader was' else count(*) || ' readers were' end), auth.uid()
  from changed c join public.workspaces w on w.id = c.workspace_id group by c.workspace_id;
  return null;
end $$;

create or replace function public.heraldo_resolve_event(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_compliance_log set resolved = true, resolved_at = now(),
    resolved_by = (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = auth.uid())
  where id = p_id and workspace_id = any (app.my_workspaces('editor')) and not resolved;
  if not found then raise exception 'Only editors of this workspace can do that, and once.' using errcode = '42501'; end if;
end $$;

select app.offer('public.heraldo_resolve_event(uuid)', 'authenticated');

create or replace function public.heraldo_reactivate(p_subscriber_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_reader public.heraldo_subscribers;
begin
  select * into v_reader from public.heraldo_subscribers where id = p_subscriber_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if exists (select from public.heraldo_suppressions where workspace_id = v_reader.workspace_id and entry_type = 'email' and value = lower(v_reader.email) and source = 'reader') then
    raise exception 'They left by themselves, and only they can come back.' using errcode = 'PT409';
  end if;
  delete from public.heraldo_suppressions where workspace_id = v_reader.workspace_id and entry_type = 'email' and value = lower(v_reader.email);
  update public.heraldo_subscribers set bounce_type = null, unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = p_subscriber_id;
end $$;

select app.offer('public.heraldo_reactivate(uuid)', 'authenticated');

create or replace function public.heraldo_sender(p_workspace_id uuid) returns table (from_name text, from_email text, reply_to text)
language sql stable security definer set search_path = '' as $$
  select coalesce(u.from_name, nullif(s.sender_name, ''), nullif(s.company_name, '')), lower(coalesce(u.from_email, nullif(trim(s.sender_email), ''))),
    nullif(case when u.id is null then s.reply_to else u.reply_to_email end, '')
  from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_workspace_id
  left join public.heraldo_sender_identities u on u.workspace_id = p_workspace_id and u.is_default
$$;

select app.offer('public.heraldo_sender(uuid)', 'service_role');

create or replace function app.heraldo_guard_identity() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  select 'verified', proven_at, 'email' into new.status, new.verified_at, new.verification_method
  from public.mail_senders where workspace_id = new.workspace_id and address = new.from_email and proven_at is not null;
  if not found then
    new.status := case when tg_op = 'UPDATE' and old.status = 'failed' and old.from_email = new.from_email then 'failed' else 'pending' end;
    new.verified_at := null;
    new.verification_method := null;
  end if;
  if new.is_default then
    update public.heraldo_sender_identities set is_default = false where workspace_id = new.workspace_id and is_default and id <> new.id;
  end if;
  return new;
end $$;

create or replace function public.heraldo_mail_sender_code(p_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_sender public.heraldo_sender_identities;
  v_code constant text := lpad((('x' || left(replace(gen_random_uuid()::text, '-', ''), 8))::bit(32)::bigint % 1000000)::text, 6, '0');
  v_mailing constant uuid := gen_random_uuid();
begin
  select * into v_sender from public.heraldo_sender_identities where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  perform public.count_letter(v_sender.from_email, auth.uid());
  insert into app.heraldo_sender_codes (identity_id, email, digest) values (p_id, v_sender.from_email, encode(sha256((p_id || v_code)::bytea), 'hex'))
  on conflict (identity_id) do update set email = excluded.email, digest = excluded.digest, tries = 0, expires_at = excluded.expires_at;
  insert into public.mailings (id, workspace_id, app, is_automatic, subject, html)
  values (v_mailing, v_sender.workspace_id, 'heraldo-code', true, 'Your code is {{code}}',
    '<p>Enter this code to send newsletters from this address:</p><p><strong>{{code}}</strong></p><p>It holds for an hour. If nobody you know asked for it, do nothing.</p>');
  insert into public.mail_letters (mailing_id, email, fields) values (v_mailing, v_sender.from_email, jsonb_build_object('code', v_code));
  perform public.wake_mail();
  return v_sender.from_email;
end $$;

select app.offer('public.heraldo_mail_sender_code(uuid)', 'authenticated');

create or replace function public.heraldo_verify_sender(p_id uuid, p_code text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_code app.heraldo_sender_codes;
begin
  update app.heraldo_sender_codes c set tries = tries + 1 from public.heraldo_sender_identities s
  where c.identity_id = p_id and s.id = p_id and s.from_email = c.email and s.workspace_id = any (app.my_workspaces('editor')) and c.expires_at > now() and c.tries < 5
  returning c.* into v_code;
  if v_code.identity_id is null then
    raise exception 'This code no longer holds. Ask for another one.' using errcode = 'PT409';
  end if;
  if v_code.digest <> encode(sha256((p_id || trim(p_code))::bytea), 'hex') then
    update public.heraldo_sender_identities set status = 'failed' where id = p_id;
    return false;
  end if;
  delete from app.heraldo_sender_codes where identity_id = p_id;
  insert into public.mail_senders (workspace_id, address, proven_at)
  select workspace_id, from_email, now() from public.heraldo_sender_identities where id = p_id
  on conflict (workspace_id, address) do update set proven_at = now();
  update public.heraldo_sender_identities set status = 'verified'
  where from_email = v_code.email and workspace_id = (select workspace_id from public.heraldo_sender_identities where id = p_id);
  return true;
end $$;

select app.offer('public.heraldo_verify_sender(uuid,text)', 'authenticated');

create or replace function app.heraldo_keep_limit() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    update public.mail_senders set per_day = null where workspace_id = old.workspace_id and address = old.domain;
  elsif tg_op = 'UPDATE' and new.daily_send_limit is distinct from old.daily_send_limit then
    insert into public.mail_senders (workspace_id, address, per_day) values (new.workspace_id, new.domain, new.daily_send_limit)
    on conflict (workspace_id, address) do update set per_day = excluded.per_day;
    perform public.wake_mail();
  end if;
  return null;
end $$;

create or replace function public.heraldo_move_warmup(p_domain_id uuid, p_action text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_domain public.heraldo_domain_reputation;
  v_today constant date := (now() at time zone 'UTC')::date;
begin
  select * into v_domain from public.heraldo_domain_reputation where id = p_domain_id and workspace_id = any (app.my_workspaces('admin')) for update;
  if not found then raise exception 'Only admins of this workspace can do that.' using errcode = '42501'; end if;
  if exists (select from public.heraldo_warmup_plans where workspace_id = v_domain.workspace_id and sender_domain = v_domain.domain and status in ('active', 'paused')) then
    raise exception 'A plan leads this warm-up. Pause or change the plan.' using errcode = 'PT409';
  end if;
  case p_action
    when 'start' then
      update public.heraldo_domain_reputation set warmup_status = 'warming', warmup_started_at = now(), warmup_day = 1, warmup_on = v_today,
        plan_id = null, daily_send_limit = 50 where id = p_domain_id;
    when 'pause' then
      update public.heraldo_domain_reputation set warmup_status = 'paused', daily_send_limit = 0 where id = p_domain_id and warmup_status = 'warming';
    when 'resume' then
      -- Its limit comes with the next look at the domains, which is now.
      update public.heraldo_domain_reputation set warmup_status = 'warming' where id = p_domain_id and warmup_status = 'paused';
  end case;
  perform app.heraldo_look_after_domains(v_domain.workspace_id);
end $$;

select app.offer('public.heraldo_move_warmup(uuid,text)', 'authenticated');

create or replace function app.heraldo_look_after_domains(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('heraldo-domains', jsonb_build_object('workspace_id', p_workspace_id), now(), p_workspace_id || ' ' || clock_timestamp())
$$;

create or replace function app.heraldo_watch_domains(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('heraldo-domains', jsonb_build_object('workspace_id', p_workspace_id), now() + interval '1 minute',
    p_workspace_id || ' ' || date_bin('5 minutes', now(), '2000-01-01Z'))
  where exists (select from public.heraldo_domain_reputation where workspace_id = p_workspace_id and warmup_status = 'warming')
$$;

create or replace function app.heraldo_follow_plan() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_domain_reputation (workspace_id, domain)
  select new.workspace_id, new.sender_domain where new.status = 'active' on conflict do nothing;
  perform app.heraldo_look_after_domains(new.workspace_id) where new.status <> 'draft';
  return null;
end $$;

create or replace function app.heraldo_domain_counts(p_workspace_id uuid, p_domain text, p_from timestamptz) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('sent', coalesce(sum(sent), 0), 'bounced', coalesce(sum(bounced), 0), 'complained', coalesce(sum(complained), 0))
  from public.heraldo_counts c
  where workspace_id = p_workspace_id and at >= p_from and not exists (
    select from public.heraldo_send_jobs j join public.mailings m on m.id = j.id
    where j.campaign_id = c.campaign_id and split_part(lower(coalesce(m.from_email, '')), '@', 2) <> p_domain)
$$;

create or replace function public.heraldo_domains(p_workspace_id uuid) returns table (domain jsonb, plan jsonb, month jsonb, warm jsonb)
language sql stable set search_path = '' as $$
  select to_jsonb(d), to_jsonb(p), app.heraldo_domain_counts(d.workspace_id, d.domain, now() - interval '30 days'),
    app.heraldo_domain_counts(d.workspace_id, d.domain, coalesce(d.warmup_started_at, now()))
  from public.heraldo_domain_reputation d
  left join public.heraldo_warmup_plans p on p.workspace_id = d.workspace_id and p.sender_domain = d.domain and p.status in ('active', 'paused')
  where d.workspace_id = p_workspace_id order by d.created_at
$$;

select app.offer('public.heraldo_domains(uuid)', 'service_role');

create or replace function public.heraldo_keep_domain(p_id uuid, p_domain jsonb, p_plan jsonb default null, p_trouble text[] default '{}') returns void
language plpgsql set search_path = '' as $$
declare v_domain public.heraldo_domain_reputation;
begin
  select * into v_domain from public.heraldo_domain_reputation where id = p_id for update;
  if not found then return; end if;
  v_domain := jsonb_populate_record(v_domain, p_domain);
  update public.heraldo_domain_reputation set reputation_score = v_domain.reputation_score, spf_status = v_domain.spf_status, dkim_status = v_domain.dkim_status,
    dmarc_status = v_domain.dmarc_status, blacklist_count = v_domain.blacklist_count, blacklists = v_domain.blacklists, checked_at = v_domain.checked_at,
    warmup_status = v_domain.warmup_status, warmup_started_at = v_domain.warmup_started_at, warmup_day = v_domain.warmup_day, warmup_on = v_domain.warmup_on,
    plan_id = v_domain.plan_id, daily_send_limit = v_domain.daily_send_limit where id = p_id;
  update public.heraldo_warmup_plans set status = coalesce(p_plan ->> 'status', status), day_logs = coalesce(p_plan -> 'day_logs', day_logs)
  where id = (p_plan ->> 'id')::uuid and workspace_id = v_domain.workspace_id;
  perform app.heraldo_notify(v_domain.workspace_id, 'reputation_drop', v_domain.domain || ': trouble with your mail', trouble) from unnest(p_trouble) trouble;
end $$;

select app.offer('public.heraldo_keep_domain(uuid,jsonb,jsonb,text[])', 'service_role');

create or replace function public.heraldo_test_domain(p_id uuid, p_mailbox text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_domain public.heraldo_domain_reputation;
  v_from text;
  v_mailing constant uuid := gen_random_uuid();
begin
  select * into v_domain from public.heraldo_domain_reputation where id = p_id;
  select address into v_from from public.mail_senders
  where workspace_id = v_domain.workspace_id and proven_at is not null and split_part(address, '@', 2) = v_domain.domain order by address limit 1;
  if v_from is null or exists (
    select from public.mailings where workspace_id = v_domain.workspace_id and app = 'heraldo-check' and from_email = v_from and created_at > now() - interval '20 hours'
  ) then return; end if;
  insert into public.mailings (id, workspace_id, app, is_automatic, from_email, subject, html)
  values (v_mailing, v_domain.workspace_id, 'heraldo-check', true, v_from, 'Checking ' || v_domain.domain, '<p>This shows whether receivers can trust mail from this domain.</p>');
  insert into public.mail_letters (mailing_id, email) values (v_mailing, p_mailbox);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_test_domain(uuid,text)', 'service_role');

create or replace function app.heraldo_check_told(p_events jsonb) returns void language sql security definer set search_path = '' as $$
  update public.heraldo_domain_reputation d set spf_status = e ->> 'spf', dkim_status = e ->> 'dkim', dmarc_status = e ->> 'dmarc', checked_at = now()
  from jsonb_array_elements(p_events) e join public.mail_letters l on l.id = (e ->> 'id')::uuid join public.mailings m on m.id = l.mailing_id
  where e ->> 'event' = 'arrived' and d.workspace_id = m.workspace_id and d.domain = split_part(m.from_email, '@', 2)
$$;

create or replace function public.heraldo_figures(
  p_workspace_id uuid, p_campaign_ids uuid[] default null, p_from timestamptz default null, p_to timestamptz default null,
  p_by text default 'campaign', p_timezone text default null
) returns table (
  campaign_id uuid, day date, weekday int, hour int, sent int, delivered int, opened int, clicked int, bounced int, hard_bounced int,
  unsubscribed int, complained int, opens int, clicks int
) language sql stable set search_path = '' as $$
  with zone as materialized (select coalesce(p_timezone, app.workspace_zone(p_workspace_id)) as name)
  select case p_by when 'campaign' then c.campaign_id end, case p_by when 'day' then (at at time zone zone.name)::date end,
    case p_by when 'hour' then extract(dow from at at time zone zone.name)::int end, case p_by when 'hour' then extract(hour from at at time zone zone.name)::int end,
    sum(sent)::int, sum(delivered)::int, sum(opened)::int, sum(clicked)::int, sum(bounced)::int, sum(hard_bounced)::int,
    sum(unsubscribed)::int, sum(complained)::int, sum(opens)::int, sum(clicks)::int
  from public.heraldo_counts c cross join zone
  where workspace_id = p_workspace_id and (p_campaign_ids is null or c.campaign_id = any (p_campaign_ids))
    and (p_from is null or at >= p_from) and (p_to is null or at < p_to)
  group by 1, 2, 3, 4 order by 2, 3, 4
$$;

select app.offer('public.heraldo_figures(uuid,uuid[],timestamp with time zone,timestamp with time zone,text,text)', 'authenticated');

create or replace function public.heraldo_device_figures(p_workspace_id uuid, p_days int default null, p_campaign_ids uuid[] default null)
returns table (kind text, name text, opens int, clicks int) language sql stable set search_path = '' as $$
  select case when grouping(device) = 0 then 'device' when grouping(browser) = 0 then 'browser' else 'country' end,
    coalesce(device, browser, nullif(country, ''), 'Unknown'), sum(opens)::int, sum(clicks)::int
  from public.heraldo_device_counts
  where workspace_id = p_workspace_id and (p_campaign_ids is null or campaign_id = any (p_campaign_ids))
    and (p_days is null or day > (now() at time zone app.workspace_zone(p_workspace_id))::date - p_days)
  group by grouping sets ((device), (browser), (country)) order by 3 desc, 4 desc, 2
$$;

select app.offer('public.heraldo_device_figures(uuid,integer,uuid[])', 'authenticated');

create or replace function public.heraldo_touchpoints(p_workspace_id uuid, p_kinds text[], p_before timestamptz default null, p_most int default 200)
returns table (
  kind text, at timestamptz, subscriber_id uuid, email text, campaign_id uuid, campaign_name text, channel text, about text, device text, country text
) language sql stable set search_path = '' as $$
  with touch as (
    (select 'sent' as kind, sent_at as at, subscriber_id, email, campaign_id, null as about, null as device, null as country from public.heraldo_sends
      where 'sent' = any (p_kinds) and workspace_id = p_workspace_id and sent_at < coalesce(p_before, 'infinity') order by sent_at desc limit p_most)
    union all
    (select 'delivered', sent_at, subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where 'delivered' = any (p_kinds) and workspace_id = p_workspace_id and sent_at < coalesce(p_before, 'infinity') and delivered_at is not null order by sent_at desc limit p_most)
    union all
    (select 'opened', opened_at, subscriber_id, null, campaign_id, null, device, country from public.heraldo_open_events
      where 'opened' = any (p_kinds) and workspace_id = p_workspace_id and opened_at < coalesce(p_before, 'infinity') order by opened_at desc limit p_most)
    union all
    (select 'clicked', clicked_at, subscriber_id, null, campaign_id, url, device, country from public.heraldo_link_clicks
      where 'clicked' = any (p_kinds) and workspace_id = p_workspace_id and clicked_at < coalesce(p_before, 'infinity') order by clicked_at desc limit p_most)
    union all
    (select 'bounced', bounced_at, subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where 'bounced' = any (p_kinds) and workspace_id = p_workspace_id and bounced_at < coalesce(p_before, 'infinity') order by bounced_at desc limit p_most)
    union all
    (select case when complained_at is null then 'unsubscribed' else 'complained' end, coalesce(unsubscribed_at, complained_at), subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where p_kinds && '{unsubscribed,complained}' and workspace_id = p_workspace_id and coalesce(unsubscribed_at, complained_at) < coalesce(p_before, 'infinity')
      order by coalesce(unsubscribed_at, complained_at) desc limit p_most)
    union all
    (select 'bought', occurred_at, subscriber_id, email, campaign_id, concat_ws(' ', amount, currency), null, null from public.heraldo_events
      where 'bought' = any (p_kinds) and workspace_id = p_workspace_id and occurred_at < coalesce(p_before, 'infinity') and amount is not null order by occurred_at desc limit p_most)
    union all
    (select 'joined', joined_at, subscriber_id, null, null, f.name, null, null from public.heraldo_audience_subscribers a join public.heraldo_forms f on f.id = a.form_id
      where 'joined' = any (p_kinds) and a.workspace_id = p_workspace_id and joined_at < coalesce(p_before, 'infinity') order by joined_at desc limit p_most)
  )
  select t.kind, t.at, t.subscriber_id, coalesce(r.email, t.email), t.campaign_id, c.name, c.channel, t.about, t.device, t.country
  from (select * from touch where kind = any (p_kinds) order by at desc limit p_most) t
  left join public.heraldo_campaigns c on c.id = t.campaign_id left join public.heraldo_subscribers r on r.id = t.subscriber_id order by t.at desc
$$;

select app.offer('public.heraldo_touchpoints(uuid,text[],timestamp with time zone,integer)', 'authenticated');

create or replace function public.heraldo_bounces(p_workspace_id uuid, p_days int default 90) returns table (domain text, kind text, reason text, count int, last_at timestamptz)
language sql stable set search_path = '' as $$
  select split_part(lower(email), '@', 2), coalesce(bounce_type, ''), left(min(error_message), 300), count(*)::int, max(bounced_at)
  from public.heraldo_sends where workspace_id = p_workspace_id and bounced_at > now() - p_days * interval '1 day'
  group by 1, 2 order by 4 desc, 1 limit 200
$$;

select app.offer('public.heraldo_bounces(uuid,integer)', 'authenticated');

create or replace function public.heraldo_leavers(p_workspace_id uuid, p_days int default 90) returns table (source text, campaign_id uuid, count int)
language sql stable set search_path = '' as $$
  select case when complained_at is not null then 'complaint' else coalesce(left_by, 'preference_center') end, campaign_id, count(*)::int
  from public.heraldo_sends where workspace_id = p_workspace_id and coalesce(unsubscribed_at, complained_at) > now() - p_days * interval '1 day' group by 1, 2
  union all
  select 'manual', null, count(*)::int from public.heraldo_subscribers r
  where workspace_id = p_workspace_id and unsubscribed_at > now() - p_days * interval '1 day'
    and not exists (select from public.heraldo_sends s where s.subscriber_id = r.id and coalesce(s.unsubscribed_at, s.complained_at) is not null)
  having count(*) > 0 order by 3 desc
$$;

select app.offer('public.heraldo_leavers(uuid,integer)', 'authenticated');

create or replace function public.heraldo_add_reader(p_workspace_id uuid, p_reader jsonb, p_audience_id uuid default null) returns public.heraldo_subscribers
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant public.heraldo_subscribers := jsonb_populate_record(null::public.heraldo_subscribers, p_reader);
  v_reader public.heraldo_subscribers;
  v_audience public.heraldo_audiences;
begin
  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    if not found then raise exception 'There is no such audience.' using errcode = 'PT422'; end if;
  end if;
  select * into v_reader from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = lower(trim(v_new.email)) limit 1 for update;
  if found then
    update public.heraldo_subscribers set first_name = coalesce(v_new.first_name, first_name), last_name = coalesce(v_new.last_name, last_name),
      phone = coalesce(v_new.phone, phone), tags = tags || array(select t from unnest(v_new.tags) t where t <> all (tags)),
      custom_fields = custom_fields || coalesce(v_new.custom_fields, '{}')
    where id = v_reader.id returning * into v_reader;
  else
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields, source)
    values (p_workspace_id, lower(trim(v_new.email)), v_new.first_name, v_new.last_name, v_new.phone, coalesce(v_new.tags, '{}'), coalesce(v_new.custom_fields, '{}'), 'api')
    returning * into v_reader;
  end if;
  if v_audience.id is not null then perform app.heraldo_join(v_audience, array[v_reader.id]); end if;
  return v_reader;
end $$;

select app.offer('public.heraldo_add_reader(uuid,jsonb,uuid)', 'service_role');

create or replace function app.workspace_zone(p_workspace_id uuid) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_zone text;
begin
  select timezone into v_zone from public.workspaces where id = p_workspace_id;
  perform now() at time zone v_zone;
  return coalesce(v_zone, 'UTC');
exception when invalid_parameter_value then return 'UTC';
end $$;

create or replace function public.heraldo_read_histories(p_workspace_id uuid, p_after uuid, p_most int default 500) returns table (
  id uuid, joined text, unsubscribed_at timestamptz, lifecycle_stage text, sends int, opens int, clicks int, bounces int, leaves int,
  first_sent_at timestamptz, last_sent_at timestamptz, last_engaged_at timestamptz, frequency int, recent int, previous int, first_half numeric, second_half numeric,
  months text[], devices int
) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name)
  select r.id, to_char(r.created_at at time zone zone.name, 'YYYY-MM'), r.unsubscribed_at, r.lifecycle_stage, s.sends, s.opens, s.clicks, s.bounces, s.leaves, s.first_sent_at, s.last_sent_at, s.last_engaged_at,
    s.frequency, s.recent, s.previous, s.first_half, s.second_half, coalesce(s.months, '{}'),
    case when s.opens = 0 then 0 else (select count(distinct device)::int from public.heraldo_open_events o where o.subscriber_id = r.id and device <> 'Unknown') end
  from (
    select * from public.heraldo_subscribers where workspace_id = p_workspace_id and heraldo_subscribers.id > p_after order by heraldo_subscribers.id limit p_most
  ) r cross join zone cross join lateral (
    select count(*)::int as sends, count(opened_at)::int as opens, count(clicked_at)::int as clicks, count(bounced_at)::int as bounces,
      count(unsubscribed_at)::int as leaves, min(sent_at) as first_sent_at, max(sent_at) as last_sent_at, max(greatest(opened_at, clicked_at)) as last_engaged_at,
      count(*) filter (where sent_at > now() - interval '90 days' and coalesce(opened_at, clicked_at) is not null)::int as frequency,
      count(*) filter (where greatest(opened_at, clicked_at) > now() - interval '30 days')::int as recent,
      count(*) filter (where greatest(opened_at, clicked_at) between now() - interval '60 days' and now() - interval '30 days')::int as previous,
      avg((opened_at is not null)::int) filter (where place <= n / 2) as first_half, avg((opened_at is not null)::int) filter (where place > n / 2) as second_half,
      array_agg(distinct to_char(coalesce(opened_at, clicked_at) at time zone zone.name, 'YYYY-MM')) filter (where coalesce(opened_at, clicked_at) is not null) as months
    from (
      select *, row_number() over (order by sent_at, sends.id) as place, count(*) over () as n
      from public.heraldo_sends sends where subscriber_id = r.id and sent_at is not null
    ) own
  ) s order by r.id
$$;

select app.offer('public.heraldo_read_histories(uuid,uuid,integer)', 'service_role');

create or replace function public.heraldo_keep_figures(p_workspace_id uuid, p_rows jsonb) returns void
language plpgsql set search_path = '' as $$
begin
  insert into public.heraldo_reader_figures
  select f.* from jsonb_array_elements(p_rows) item,
    jsonb_populate_record(null::public.heraldo_reader_figures, item || jsonb_build_object('workspace_id', p_workspace_id)) f
  join public.heraldo_subscribers r on r.id = f.subscriber_id and r.workspace_id = p_workspace_id
  on conflict (subscriber_id) do update set sends = excluded.sends, opens = excluded.opens, clicks = excluded.clicks, bounces = excluded.bounces,
    leaves = excluded.leaves, last_sent_at = excluded.last_sent_at, last_engaged_at = excluded.last_engaged_at, frequency = excluded.frequency,
    score = excluded.score, open_score = excluded.open_score, click_score = excluded.click_score, recency_score = excluded.recency_score,
    frequency_score = excluded.frequency_score, grade = excluded.grade, trend = excluded.trend, segment = excluded.segment, risk = excluded.risk,
    risk_level = excluded.risk_level, engagement_trend = excluded.engagement_trend, days_to_churn = excluded.days_to_churn,
    devices = excluded.devices;
  update public.heraldo_subscribers r set engagement_score = f.score, lifecycle_stage = coalesce(f.stage, r.lifecycle_stage)
  from jsonb_to_recordset(p_rows) as f (subscriber_id uuid, score int, stage text)
  where r.id = f.subscriber_id and r.workspace_id = p_workspace_id
    and (r.engagement_score, r.lifecycle_stage) is distinct from (f.score, coalesce(f.stage, r.lifecycle_stage));
end $$;

select app.offer('public.heraldo_keep_figures(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_sum_readers(p_workspace_id uuid, p_part text, p_counted jsonb default null) returns void
language plpgsql set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_month constant timestamp := date_trunc('month', now() at time zone v_zone);
  v_part constant text := case when p_counted is null then p_part end;
  v_figures jsonb := p_counted;
  v_median int;
begin
  case v_part
    when 'stages' then
      select jsonb_agg(s) into v_figures from (
        select coalesce(nullif(lifecycle_stage, ''), 'new') as stage, count(*) as count, round(avg(engagement_score)) as engagement,
          round(avg(greatest(extract(epoch from now() - created_at), 0)) / 86400) as age, count(unsubscribed_at) as "left"
        from public.heraldo_subscribers where workspace_id = p_workspace_id group by 1 order by 2 desc
      ) s;
    when 'months' then
      -- By the end of each of the last six months: who had joined, and who left in it.
      with moved as (
        select date_trunc('month', created_at at time zone v_zone) as month, count(*) as joined, 0 as gone from public.heraldo_subscribers where workspace_id = p_workspace_id group by 1
        union all
        select date_trunc('month', unsubscribed_at at time zone v_zone), 0, count(*) from public.heraldo_subscribers
        where workspace_id = p_workspace_id and unsubscribed_at is not null group by 1
      )
      select jsonb_agg(m order by month) into v_figures from (
        select to_char(month, 'YYYY-MM') as month, (select coalesce(sum(joined), 0) from moved where moved.month <= each.month) as total,
          (select coalesce(sum(gone), 0) from moved where moved.month = each.month) as "left"
        from generate_series(v_month - interval '5 months', v_month, interval '1 month') each (month)
      ) m;
    when 'segments' then
      select jsonb_agg(s) into v_figures from (
        select segment, count(*) as count, round(avg(least(coalesce(floor(extract(epoch from now() - last_engaged_at) / 86400), 365), 365))) as recency,
          round(avg(frequency), 1) as frequency, round(avg(score)) as engagement
        from public.heraldo_reader_figures where workspace_id = p_workspace_id and segment is not null group by 1
      ) s;
    when 'grades' then
      select score into v_median from public.heraldo_reader_figures where workspace_id = p_workspace_id and grade is not null order by score
      offset (select count(*) / 2 from public.heraldo_reader_figures where workspace_id = p_workspace_id and grade is not null) limit 1;
      select jsonb_build_object('average', round(avg(score)), 'median', v_median, 'readers', count(*),
        'several_devices', count(*) filter (where devices > 1), 'any_device', count(*) filter (where devices > 0),
        'grades', (select jsonb_object_agg(grade, n) from (
          select grade, count(*) as n from public.heraldo_reader_figures where workspace_id = p_workspace_id and grade is not null group by 1) g),
        'risks', (select jsonb_object_agg(risk_level, n) from (
          select risk_level, count(*) as n from public.heraldo_reader_figures where workspace_id = p_workspace_id and risk_level is not null group by 1) g),
        'silent', count(*) filter (where last_engaged_at is null),
        'recency', jsonb_build_array(
          count(*) filter (where last_engaged_at > now() - interval '8 days'),
          count(*) filter (where last_engaged_at > now() - interval '15 days' and last_engaged_at <= now() - interval '8 days'),
          count(*) filter (where last_engaged_at > now() - interval '31 days' and last_engaged_at <= now() - interval '15 days'),
          count(*) filter (where last_engaged_at > now() - interval '61 days' and last_engaged_at <= now() - interval '31 days'),
          count(*) filter (where coalesce(last_engaged_at <= now() - interval '61 days', true))),
        'frequency', jsonb_build_array(count(*) filter (where frequency = 0), count(*) filter (where frequency between 1 and 2),
          count(*) filter (where frequency between 3 and 5), count(*) filter (where frequency between 6 and 10), count(*) filter (where frequency > 10)))
      into v_figures from public.heraldo_reader_figures where workspace_id = p_workspace_id and grade is not null;
    when 'tags' then
      select jsonb_agg(t) into v_figures from (
        select tag, count(*) as readers, coalesce(sum(sends), 0) as sends, coalesce(sum(opens), 0) as opens, coalesce(sum(clicks), 0) as clicks,
          coalesce(sum(bounces), 0) as bounces, coalesce(sum(leaves), 0) as leaves
        from public.heraldo_subscribers r left join public.heraldo_reader_figures f on f.subscriber_id = r.id,
          unnest(case when r.tags = '{}' then array[null]::text[] else r.tags end) tag
        where r.workspace_id = p_workspace_id group by 1 order by 2 desc limit 500
      ) t;
    else null;
  end case;
  insert into public.heraldo_audience_figures as a (workspace_id, figures) values (p_workspace_id, jsonb_build_object(p_part, coalesce(v_figures, '[]')))
  on conflict (workspace_id) do update set figures = a.figures || excluded.figures, counted_at = now();
end $$;

select app.offer('public.heraldo_sum_readers(uuid,text,jsonb)', 'service_role');

create or replace function public.heraldo_freshen(p_workspace_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  if exists (select from public.heraldo_audience_figures where workspace_id = p_workspace_id and counted_at > now() - interval '1 hour') then return false; end if;
  return public.schedule_work('heraldo-look', jsonb_build_object('workspace_id', p_workspace_id), now(),
    p_workspace_id || ' ' || date_bin('5 minutes', now(), '2000-01-01Z'));
end $$;

select app.offer('public.heraldo_freshen(uuid)', 'authenticated');

create or replace function public.heraldo_rank_readers(
  p_workspace_id uuid, p_by text default 'score', p_group text default null, p_search text default '', p_from int default 0, p_most int default 100
) returns table (reader jsonb, total int) language plpgsql stable set search_path = '' as $$
declare
  v_search constant text := lower(trim(p_search));
  v_where text := 'f.workspace_id = $1 and f.grade is not null and ($2 is null or $2 in (f.grade, f.segment, f.risk_level))';
  v_total int;
begin
  if v_search <> '' then
    v_where := v_where || ' and exists (select from public.heraldo_subscribers r where r.id = f.subscriber_id
      and strpos(lower(concat_ws('' '', r.email, r.first_name, r.last_name)), $3) > 0)';
  end if;
  execute format('select count(*) from public.heraldo_reader_figures f where %s', v_where) into v_total using p_workspace_id, p_group, v_search;
  return query execute format($f$
    select to_jsonb(f) - 'workspace_id' || jsonb_build_object('email', r.email, 'first_name', r.first_name, 'last_name', r.last_name), $6
    from (select f.subscriber_id, row_number() over () as place from (
      select f.subscriber_id from public.heraldo_reader_figures f where %s order by %s, f.subscriber_id offset $4 limit $5) f) page
    join public.heraldo_reader_figures f using (subscriber_id) join public.heraldo_subscribers r on r.id = f.subscriber_id order by page.place $f$,
    v_where, case p_by when 'risk' then 'f.risk desc nulls last' when 'frequency' then 'f.frequency desc' else 'f.score desc' end)
  using p_workspace_id, p_group, v_search, p_from, least(p_most, 500), v_total;
end $$;

select app.offer('public.heraldo_rank_readers(uuid,text,text,text,integer,integer)', 'authenticated');

create or replace function public.heraldo_joined(p_workspace_id uuid, p_days int default 30) returns table (source text, count int)
language sql stable set search_path = '' as $$
  select source, count(*)::int from public.heraldo_subscribers
  where workspace_id = p_workspace_id and created_at >= now() - p_days * interval '1 day' group by 1 order by 2 desc limit 8
$$;

select app.offer('public.heraldo_joined(uuid,integer)', 'authenticated');

create or replace function app.heraldo_write_message(p_message public.heraldo_transactional_messages, p_template public.heraldo_transactional_templates) returns void
language plpgsql security definer set search_path = '' as $$
declare v_mailing uuid;
begin
  -- Every message with the same text and sender belongs to one mailing.
  select md5(concat_ws(' ', p_template.id, p_template.subject, p_template.html, from_name, from_email, reply_to))::uuid into v_mailing
  from public.heraldo_sender(p_message.workspace_id);
  insert into public.mailings (id, workspace_id, app, is_automatic, is_followed, from_name, from_email, reply_to, subject, html)
  select v_mailing, p_message.workspace_id, 'heraldo-receipts', true, true, from_name, from_email, reply_to, p_template.subject, p_template.html
  from public.heraldo_sender(p_message.workspace_id)
  on conflict (id) do nothing;
  insert into public.mail_letters (id, mailing_id, email, fields)
  select p_message.id, v_mailing, p_message.recipient_email, fields from app.heraldo_message_fields where message_id = p_message.id
  on conflict (id) do update set status = 'waiting', due_at = now(), attempts = 0, error = null, mailing_id = excluded.mailing_id, fields = excluded.fields;
  perform public.wake_mail();
end $$;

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
    'totals', (select to_jsonb(t) || app.heraldo_rates(t.sent, t.delivered, t.opened, t.clicked, t.bounced) from total t)) into v_data;
  update public.heraldo_reports set generated_data = v_data, last_generated_at = now() where id = p_report.id;
end $$;

create or replace function app.heraldo_rates(p_sent bigint, p_delivered bigint, p_opened bigint, p_clicked bigint, p_bounced bigint) returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_object('open_rate', round(p_opened * 100.0 / greatest(p_delivered, 1), 1), 'click_rate', round(p_clicked * 100.0 / greatest(p_delivered, 1), 1),
    'bounce_rate', round(p_bounced * 100.0 / greatest(p_sent, 1), 1))
$$;

create or replace function public.heraldo_generate_report(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_report public.heraldo_reports;
begin
  select * into v_report from public.heraldo_reports where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  perform app.heraldo_write_report(v_report);
end $$;

select app.offer('public.heraldo_generate_report(uuid)', 'authenticated');

create or replace function app.heraldo_next_report(p_report public.heraldo_reports) returns timestamptz
language sql stable set search_path = '' as $$
  select min(day + interval '8 hours') at time zone zone
  from app.workspace_zone(p_report.workspace_id) zone, generate_series(date_trunc('day', now() at time zone zone), date_trunc('day', now() at time zone zone) + interval '32 days', interval '1 day') day
  where day + interval '8 hours' > now() at time zone zone and case p_report.schedule_cron
    when '0 8 * * 1' then extract(isodow from day) = 1 when '0 8 1 * *' then extract(day from day) = 1 else true end
  group by zone
$$;

create or replace function app.heraldo_plan_report() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_at constant timestamptz := app.heraldo_next_report(new);
begin
  perform public.schedule_work('heraldo-report', jsonb_build_object('report_id', new.id), v_at, new.id || ' ' || v_at)
  where new.is_scheduled and new.schedule_cron is not null;
  return null;
end $$;

create or replace function public.heraldo_renew_report(p_id uuid) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_write_report(r) from public.heraldo_reports r where id = p_id and is_scheduled
$$;

select app.offer('public.heraldo_renew_report(uuid)', 'service_role');

create or replace function app.heraldo_plan_export() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('heraldo-export', jsonb_build_object('export_id', new.id), now(), new.id::text);
  return null;
end $$;

create or replace function public.heraldo_export_rows(p_id uuid, p_after text default '', p_most int default 2000) returns table (place text, item jsonb)
language plpgsql stable set search_path = '' as $$
declare
  v public.heraldo_exports;
  v_segment public.heraldo_segments;
  v_reader constant text := nullif(split_part(p_after, ' ', 2), '');
begin
  select * into strict v from public.heraldo_exports where id = p_id;
  case v.export_type
    when 'subscribers' then return query
      select r.id::text, jsonb_build_object('email', email, 'first_name', first_name, 'last_name', last_name, 'phone', phone, 'tags', array_to_string(tags, ', '),
        'engagement_score', engagement_score, 'lifecycle_stage', lifecycle_stage, 'source', source, 'subscribed_at', subscribed_at, 'unsubscribed_at', unsubscribed_at)
      from public.heraldo_subscribers r where workspace_id = v.workspace_id and r.id > coalesce(nullif(p_after, '')::uuid, '00000000-0000-0000-0000-000000000000') order by r.id limit p_most;
    when 'campaigns' then return query
      select c.id::text, jsonb_build_object('name', c.name, 'subject', c.subject, 'status', c.status, 'type', c.type, 'channel', c.channel, 'sent_at', c.sent_at, 'sent', coalesce(f.sent, 0),
        'delivered', coalesce(f.delivered, 0), 'opened', coalesce(f.opened, 0), 'clicked', coalesce(f.clicked, 0), 'bounced', coalesce(f.bounced, 0), 'unsubscribed', coalesce(f.unsubscribed, 0))
      from public.heraldo_campaigns c left join public.heraldo_figures(v.workspace_id) f on f.campaign_id = c.id
      where c.workspace_id = v.workspace_id and c.id > coalesce(nullif(p_after, '')::uuid, '00000000-0000-0000-0000-000000000000') order by c.id limit p_most;
    when 'sends' then return query
      select s.sent_at || ' ' || s.id, jsonb_build_object('email', s.email, 'campaign', c.name, 'status', s.status, 'sent_at', s.sent_at, 'delivered_at', s.delivered_at,
        'opened_at', s.opened_at, 'clicked_at', s.clicked_at, 'bounced_at', s.bounced_at, 'bounce_type', s.bounce_type, 'unsubscribed_at', s.unsubscribed_at)
      from public.heraldo_sends s join public.heraldo_campaigns c on c.id = s.campaign_id
      where s.workspace_id = v.workspace_id and (s.sent_at, s.id) > (case when p_after = '' then '-infinity' else left(p_after, -37) end::timestamptz,
        case when p_after = '' then '00000000-0000-0000-0000-000000000000' else right(p_after, 36) end::uuid) order by s.sent_at, s.id limit p_most;
    when 'audiences' then return query
      select a.id::text, jsonb_build_object('name', name, 'description', description, 'subscriber_count', subscriber_count, 'double_optin', double_optin, 'created_at', a.created_at)
      from public.heraldo_audiences a where workspace_id = v.workspace_id and a.id > coalesce(nullif(p_after, '')::uuid, '00000000-0000-0000-0000-000000000000') order by a.id limit p_most;
    when 'segments' then
      -- One after the other, each with those who are in it.
      for v_segment in
        select * from public.heraldo_segments g where workspace_id = v.workspace_id
          and g.id >= coalesce(nullif(split_part(p_after, ' ', 1), '')::uuid, '00000000-0000-0000-0000-000000000000') order by g.id
      loop
        return query execute format($f$
          select $1 || ' ' || r.id, jsonb_build_object('segment', $2::text, 'conditions', $3::text, 'email', r.email, 'first_name', r.first_name, 'last_name', r.last_name)
          from public.heraldo_subscribers r where r.workspace_id = $4 and r.unsubscribed_at is null and r.id > $5 and %s order by r.id limit $6 $f$,
          app.filter_sql('public.heraldo_subscribers', v_segment.conditions))
          using v_segment.id::text, v_segment.name, v_segment.conditions::text, v.workspace_id,
            case when v_segment.id::text = split_part(p_after, ' ', 1) then v_reader else '00000000-0000-0000-0000-000000000000' end::uuid, p_most;
        if found then return; end if;
      end loop;
  end case;
end $$;

select app.offer('public.heraldo_export_rows(uuid,text,integer)', 'service_role');

create or replace function app.heraldo_credit() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  with touch as (
    select campaign_id, min(clicked_at) as first_at, max(clicked_at) as last_at from public.heraldo_link_clicks
    where subscriber_id = new.subscriber_id and clicked_at between new.occurred_at - interval '30 days' and new.occurred_at group by 1
  ), credited as (
    select campaign_id, first_at, last_at from touch where new.campaign_id is null or new.campaign_id in (select campaign_id from touch)
    union all
    select new.campaign_id, new.occurred_at, new.occurred_at where new.campaign_id is not null and new.campaign_id not in (select campaign_id from touch)
  )
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select new.id, campaign_id, new.workspace_id, new.currency, new.occurred_at,
    case row_number() over (order by last_at desc, campaign_id) when 1 then new.amount else 0 end,
    case row_number() over (order by first_at, campaign_id) when 1 then new.amount else 0 end,
    new.amount / count(*) over ()
  from credited;
  return null;
end $$;

create or replace function public.heraldo_returns(p_workspace_id uuid, p_model text default 'last_touch', p_from timestamptz default null)
returns table (campaign_id uuid, month text, currency text, revenue numeric, purchases int) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name)
  select c.campaign_id, to_char(occurred_at at time zone zone.name, 'YYYY-MM'), c.currency,
    sum(case p_model when 'first_touch' then first_touch when 'linear' then linear else last_touch end),
    count(*) filter (where case p_model when 'first_touch' then first_touch when 'linear' then linear else last_touch end > 0)::int
  from public.heraldo_credits c cross join zone
  where workspace_id = p_workspace_id and (p_from is null or occurred_at >= p_from)
  group by 1, 2, 3 order by 2
$$;

select app.offer('public.heraldo_returns(uuid,text,timestamp with time zone)', 'authenticated');

create or replace function app.heraldo_more(p_job_id uuid, p_most int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_topics text[];
  v_source text;
  v_reached text;
  v_found uuid[];
  v_last uuid;
  v_tried uuid[];
  v_written int;
  -- So many are looked at in one go, also when few of them are meant.
  v_part constant int := 1000;
  v_top constant uuid := '00000000-0000-0000-0000-000000000000';
begin
  select * into strict v_job from public.heraldo_send_jobs where id = p_job_id for update;
  select * into strict v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  v_topics := app.heraldo_topics_of(v_campaign);
  v_source := app.heraldo_source(v_campaign);
  v_reached := app.heraldo_reached_sql(v_campaign, v_job.conditions);
  select array_agg(v.id order by variant_label) into v_tried
  from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where t.job_id = p_job_id;
  if v_job.test_left > 0 then
    p_most := least(p_most, v_job.test_left);
  elsif v_job.waves <> '{0}' then
    v_reached := v_reached || format(' and r.engagement_score >= %s', v_job.waves[1]);
  end if;
  if v_tried is not null or v_job.waves <> '{0}' then
    -- The list is gone through several times.
    v_reached := v_reached || format(' and (select min(s.id::text) from public.heraldo_sends s where s.campaign_id = %L and lower(s.email) = lower(r.email)) is null', v_campaign.id);
  end if;

  execute format($f$
    select array_agg(id order by id) from (
      select r.id from (%s and r.id > $2 and r.created_at <= $3 order by r.id limit %s) r
      where %s and app.heraldo_wants(r.id, $4) order by r.id limit $5
    ) found $f$, v_source, v_part, v_reached)
    into v_found using v_campaign.workspace_id, v_job.last_subscriber, v_job.started_at, v_topics, p_most;
  v_last := v_found[array_length(v_found, 1)];
  if coalesce(array_length(v_found, 1), 0) < p_most then
    -- These were all of this part; the last one may be far behind the last who was meant.
    execute format('select id from (%s and r.id > $2 and r.created_at <= $3 order by r.id limit %s) r order by id desc limit 1', v_source, v_part)
      into v_last using v_campaign.workspace_id, v_job.last_subscriber, v_job.started_at;
  end if;
  if v_last is not null then update public.heraldo_send_jobs set last_subscriber = v_last where id = p_job_id; end if;

  with send as (
    insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, variant_id)
    select workspace_id, v_campaign.id, id, email,
      -- Each subject line in turn. The list's order says nothing about its readers.
      case when v_job.test_left > 0 then v_tried[1 + (12000000 - v_job.test_left + row_number() over (order by id)) % array_length(v_tried, 1)] end
    from public.heraldo_subscribers where id = any (v_found)
    on conflict do nothing returning id, subscriber_id, variant_id
  ), letter as (
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, coalesce(send.variant_id, chosen.id, p_job_id), reader.email, app.heraldo_fields(reader, v_job.rules)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id
    left join public.heraldo_ab_variants chosen on chosen.id = any (v_tried) and chosen.is_chosen
    returning 1
  )
  select count(*) into v_written from letter;

  if v_job.test_left > 0 then
    update public.heraldo_send_jobs set test_left = test_left - v_written where id = p_job_id;
    if v_written = v_job.test_left or v_last is null and v_job.has_turned then
      perform app.heraldo_await_winner(p_job_id);
      return false;
    elsif v_last is null then
      update public.heraldo_send_jobs set has_turned = true, last_subscriber = v_top where id = p_job_id;
    end if;
    return true;
  elsif v_last is null and array_length(v_job.waves, 1) > 1 then
    update public.heraldo_send_jobs set waves = waves[2:], last_subscriber = v_top where id = p_job_id;
    return true;
  end if;
  if v_last is null then perform app.heraldo_finish(p_job_id, false); end if;
  return v_last is not null;
end $$;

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
  update public.heraldo_campaigns set status = 'sent', sent_at = now() where id = v_job.campaign_id;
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
    ), known as (
      select event.*, s.sent_at as before_sent, s.delivered_at as before_delivered, s.opened_at as before_opened,
        s.clicked_at as before_clicked, s.bounced_at as before_bounced, s.unsubscribed_at as before_left, s.complained_at as before_complained,
        s.status as before_status
      from event join public.heraldo_sends s on s.id = event.id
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
        when v.flows then null else error_message end
    where id = v.job_id and ((v.processed, v.sent, v.failed, v.bounced) <> (0, 0, 0, 0) or v.trouble is not null);
    perform app.heraldo_finish(v.job_id, (select has_more from public.mailings where id = v.job_id));
    -- A young domain is looked after at once, before it is known for this.
    if v.bounced > 0 or v.complained then
      perform app.heraldo_watch_domains(workspace_id) from public.heraldo_send_jobs where id = v.job_id;
    end if;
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
      select app.heraldo_fields(r, coalesce(j.rules, app.heraldo_rules_of(c))) from public.heraldo_sends s join public.heraldo_subscribers r on r.id = s.subscriber_id
      join public.heraldo_campaigns c on c.id = s.campaign_id left join public.heraldo_send_jobs j on j.id = app.heraldo_job_of(l.mailing_id) where s.id = l.id))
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

create or replace function app.heraldo_confirm_mailing(p_audience public.heraldo_audiences, p_has_more boolean) returns void
language sql security definer set search_path = '' as $$
  insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
  select p_audience.id, p_audience.workspace_id, 'heraldo-confirm', true, p_has_more, w.from_name, w.from_email,
    'Please confirm your subscription',
    '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: this list won''t write to you.</p>',
    nullif(concat_ws(E'\n', nullif(s.company_name, ''), nullif(s.company_address, '')), '')
  from public.heraldo_sender(p_audience.workspace_id) w left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
  on conflict (id) do update set has_more = mailings.has_more or p_has_more, status = 'active'
$$;

create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_job_id uuid default null, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
  v_is_quiet boolean;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by, starts_automations)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid(), coalesce(starts_automations, false)
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;
  -- Old customers in a file aren't welcomed as new ones, unless whoever brings them in says so.
  v_is_quiet := not (select starts_automations from public.heraldo_import_jobs where id = job_id);
  perform set_config('app.quiet', v_is_quiet::text, true);

  with row as (
    select distinct on (email) * from (
      select lower(trim(email)) as email, first_name, last_name, phone, tags, custom_fields
      from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb)) r
  ), changed as (
    update public.heraldo_subscribers s set
      first_name = case when 'first_name' = any (p_columns) and (p_mode = 'overwrite' or row.first_name <> '') then nullif(row.first_name, '') else s.first_name end,
      last_name = case when 'last_name' = any (p_columns) and (p_mode = 'overwrite' or row.last_name <> '') then nullif(row.last_name, '') else s.last_name end,
      phone = case when 'phone' = any (p_columns) and (p_mode = 'overwrite' or row.phone <> '') then nullif(row.phone, '') else s.phone end,
      tags = case when p_mode = 'overwrite' and 'tags' = any (p_columns) then coalesce(row.tags, '{}')
        else s.tags || array(select t from unnest(row.tags) t where t <> all (s.tags)) end,
      custom_fields = s.custom_fields || coalesce(row.custom_fields, '{}')
    from row where s.workspace_id = p_workspace_id and lower(s.email) = row.email and p_mode <> 'skip'
    returning s.id
  ), added as (
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields, source)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}'), 'import'
    from row where not exists (select from public.heraldo_subscribers s where s.workspace_id = p_workspace_id and lower(s.email) = row.email)
    on conflict do nothing returning id
  )
  select (select count(*) from added), (select count(*) from changed), array(select id from added union all select id from changed)
  into v_imported, v_updated, v_ids;

  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    -- Also those who were here before, which the way of the import doesn't change.
    perform app.heraldo_join(v_audience, array(
      select s.id from public.heraldo_subscribers s join jsonb_to_recordset(p_rows) as r (email text) on lower(s.email) = lower(trim(r.email))
      where s.workspace_id = p_workspace_id)) where v_audience.id is not null;
  end if;
  if v_is_quiet then
    perform app.heraldo_watch(a, false, v_ids) from public.heraldo_automations a where a.workspace_id = p_workspace_id and a.status = 'active';
    perform set_config('app.quiet', '', true);
  end if;
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;

select app.offer('public.heraldo_import_rows(uuid,jsonb,text[],text,jsonb,uuid,uuid)', 'authenticated');

create or replace function public.heraldo_daily(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_rule public.heraldo_engagement_rules;
  v_count int;
begin
  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes)
  select p_workspace_id, d.date, count(*) filter (where created_at < ends and coalesce(unsubscribed_at >= ends, true)),
    count(*) filter (where created_at >= starts and created_at < ends),
    count(*) filter (where unsubscribed_at >= starts and unsubscribed_at < ends)
  from (
    select day::date as date, day at time zone zone as starts, (day + interval '1 day') at time zone zone as ends
    from app.workspace_zone(p_workspace_id) zone, date_trunc('day', now() at time zone zone - interval '1 day') day
  ) d left join public.heraldo_subscribers s on s.workspace_id = p_workspace_id
  group by d.date on conflict (workspace_id, date) do nothing;

  for v_segment in select * from public.heraldo_segments where workspace_id = p_workspace_id and is_smart loop
    execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
      app.filter_sql('public.heraldo_subscribers', v_segment.conditions)) into v_count using p_workspace_id;
    update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = v_segment.id;
  end loop;

  for v_rule in select * from public.heraldo_engagement_rules where workspace_id = p_workspace_id and is_active loop
    perform app.heraldo_run_rule(v_rule);
  end loop;

  perform app.heraldo_report(p_workspace_id);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_visits where hour < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';

  perform app.heraldo_plan(p_workspace_id) where exists (select from public.heraldo_subscribers where workspace_id = p_workspace_id);
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');

create or replace function app.heraldo_plan(p_workspace_id uuid) returns boolean language sql set search_path = '' as $$
  select public.schedule_work('heraldo-daily', jsonb_build_object('workspace_id', p_workspace_id),
    date_trunc('day', now(), zone) + interval '1 day 10 minutes', p_workspace_id || ' ' || (now() at time zone zone)::date)
  from app.workspace_zone(p_workspace_id) zone
$$;

create or replace function app.heraldo_tried_subjects(p_campaign public.heraldo_campaigns) returns text[]
language sql immutable set search_path = '' as $$
  select coalesce(array_agg(subject order by n), '{}') from (
    select trim(p_campaign.subject) as subject, 0 as n
    union all
    select trim(value), n from jsonb_array_elements_text(app.list(p_campaign.ab_config -> 'subjects')) with ordinality e (value, n)
    where coalesce((p_campaign.ab_config ->> 'is_on')::boolean, false)
  ) s where subject <> ''
$$;

create or replace function app.heraldo_test_gap(p_campaign public.heraldo_campaigns) returns text
language sql immutable set search_path = '' as $$
  select case
    when not coalesce((p_campaign.ab_config ->> 'is_on')::boolean, false) then null
    when array_length(app.heraldo_tried_subjects(p_campaign), 1) < 2 then 'A test needs a second subject line.'
    when array_length(app.heraldo_tried_subjects(p_campaign), 1) > 4 then 'A test tries four subject lines at most.'
    when coalesce((p_campaign.ab_config ->> 'sample_percent')::numeric, 50) not between 1 and 100
      or coalesce((p_campaign.ab_config ->> 'hours')::numeric, 4) not between 1 and 168 then 'A test takes 1 to 100 % of the readers, and 1 to 168 hours.'
  end
$$;

create or replace function app.heraldo_begin_test(p_job public.heraldo_send_jobs, p_campaign public.heraldo_campaigns) returns void
language plpgsql set search_path = '' as $$
declare
  v_config constant jsonb := p_campaign.ab_config;
  v_subjects constant text[] := app.heraldo_tried_subjects(p_campaign);
  v_test public.heraldo_ab_tests;
begin
  if coalesce(array_length(v_subjects, 1), 0) < 2 then return; end if;
  insert into public.heraldo_ab_tests (workspace_id, campaign_id, job_id, name, winner_criteria, test_sample_percent, test_duration_hours)
  values (p_job.workspace_id, p_campaign.id, p_job.id, p_campaign.name, case v_config ->> 'criteria' when 'click_rate' then 'click_rate' else 'open_rate' end,
    coalesce((v_config ->> 'sample_percent')::int, 50), coalesce((v_config ->> 'hours')::int, 4)) returning * into v_test;
  insert into public.heraldo_ab_variants (workspace_id, test_id, variant_label, subject)
  select p_job.workspace_id, v_test.id, chr(64 + n::int), subject from unnest(v_subjects) with ordinality e (subject, n);
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
  select v.id, m.workspace_id, m.app, m.can_leave, m.is_automatic, m.is_followed, m.from_name, m.from_email, m.reply_to, v.subject, m.html, m.footer, m.pictures
  from public.heraldo_ab_variants v join public.mailings m on m.id = p_job.id where v.test_id = v_test.id;
  update public.heraldo_send_jobs set last_subscriber = gen_random_uuid(),
    test_left = greatest(array_length(v_subjects, 1), ceil(total_recipients * v_test.test_sample_percent / 100.0)) where id = p_job.id;
end $$;

create or replace function app.heraldo_mailings(p_job_id uuid) returns uuid[] language sql stable set search_path = '' as $$
  select array_agg(v.id) || p_job_id from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where t.job_id = p_job_id
$$;

create or replace function app.heraldo_job_of(p_mailing_id uuid) returns uuid language sql stable set search_path = '' as $$
  select coalesce((select t.job_id from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where v.id = p_mailing_id), p_mailing_id)
$$;

create or replace function app.heraldo_await_winner(p_job_id uuid) returns void language plpgsql set search_path = '' as $$
declare v_test public.heraldo_ab_tests;
begin
  update public.heraldo_send_jobs set test_left = 0, last_subscriber = '00000000-0000-0000-0000-000000000000' where id = p_job_id;
  update public.heraldo_ab_tests set ends_at = now() + test_duration_hours * interval '1 hour' where job_id = p_job_id returning * into v_test;
  perform public.schedule_work('heraldo-test', jsonb_build_object('test_id', v_test.id), v_test.ends_at, v_test.id::text);
end $$;

create or replace function public.heraldo_end_test(p_test_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_test public.heraldo_ab_tests;
  v_best public.heraldo_ab_variants;
  v_is_tie boolean;
begin
  select * into v_test from public.heraldo_ab_tests where id = p_test_id for update;
  if auth.uid() is not null and not coalesce(v_test.workspace_id = any (app.my_workspaces('editor')), false) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  -- Paused, it is planned anew when it goes on.
  if v_test.status is distinct from 'running' then return null; end if;

  with rated as (
    select v.id, variant_label, case v_test.winner_criteria when 'click_rate' then clicks else opens end::numeric / greatest(sends, 1) as rate
    from public.heraldo_ab_variants v where test_id = p_test_id
  ), best as (select max(rate) as rate from rated)
  select count(*) > 1, (array_agg(id order by variant_label))[1] into v_is_tie, v_best.id from rated join best using (rate);
  update public.heraldo_ab_variants set is_chosen = id = v_best.id, is_winner = id = v_best.id and not v_is_tie where test_id = p_test_id;
  select * into v_best from public.heraldo_ab_variants where id = v_best.id;
  update public.heraldo_ab_tests set status = 'completed', completed_at = now() where id = p_test_id;
  update public.heraldo_send_jobs set test_left = 0, last_subscriber = '00000000-0000-0000-0000-000000000000' where id = v_test.job_id;
  update public.mailings set has_more = true where id = v_test.job_id and status <> 'ended';
  perform public.wake_mail();
  return case when v_is_tie then 'Neither was better, so the first line goes to everybody else.'
    else format('“%s” goes to everybody else.', v_best.subject) end;
end $$;

select app.offer('public.heraldo_end_test(uuid)', 'authenticated');

create or replace function app.heraldo_move_test(p_job_id uuid, p_action text) returns void language plpgsql set search_path = '' as $$
declare v_test public.heraldo_ab_tests;
begin
  update public.heraldo_ab_tests set status = case p_action when 'pause' then 'paused' when 'resume' then 'running' else 'completed' end,
    completed_at = case when p_action not in ('pause', 'resume') then now() end
  where job_id = p_job_id and status in ('running', 'paused') returning * into v_test;
  if p_action = 'resume' and v_test.ends_at is not null then
    perform public.schedule_work('heraldo-test', jsonb_build_object('test_id', v_test.id), greatest(v_test.ends_at, now()), v_test.id || ' ' || now());
  end if;
end $$;

create or replace function public.heraldo_submit_form(p_id uuid, p_values jsonb, p_visitor text, p_page_code text default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.heraldo_forms;
  v_audience public.heraldo_audiences;
  v_email constant text := lower(trim(p_values ->> 'email'));
  v_reader public.heraldo_subscribers;
  v_missing text;
  v_has_left boolean;
  v_is_member boolean;
begin
  select * into v_form from public.heraldo_forms where id = p_id and status = 'published';
  if not found then return null; end if;
  if app.heraldo_count_visit('forms', p_visitor) > 20 or app.heraldo_count_visit('form ' || p_id || ' sent', 'anybody') > 3000 then
    raise exception 'Too many sign-ups from here. Please try again in an hour.' using errcode = 'PT429', detail = 'throttled';
  end if;
  if coalesce(v_email, '') !~ '^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;"]+$' or length(v_email) > 254 then
    raise exception 'Please enter your email address.' using errcode = 'PT422', detail = 'email';
  end if;
  select field ->> 'label' into v_missing from jsonb_array_elements(app.heraldo_form_for_visitors(v_form) -> 'fields') field
  where (field ->> 'is_required')::boolean and trim(coalesce(p_values ->> (field ->> 'name'), '')) = '' limit 1;
  if v_missing is not null then raise exception 'Please fill in “%”.', v_missing using errcode = 'PT422'; end if;
  select * into v_audience from public.heraldo_audiences where id = v_form.audience_id;

  select * into v_reader from public.heraldo_subscribers where workspace_id = v_form.workspace_id and lower(email) = v_email limit 1 for update;
  if not found then
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, source, custom_fields)
    select v_form.workspace_id, v_email, left(nullif(trim(p_values ->> 'first_name'), ''), 200), left(nullif(trim(p_values ->> 'last_name'), ''), 200),
      left(nullif(trim(p_values ->> 'phone'), ''), 50), case when p_page_code is null then 'form' else 'landing_page' end, (
        select coalesce(jsonb_object_agg(c.name, left(p_values ->> c.name, 1000)), '{}') from public.heraldo_custom_fields c
        where c.workspace_id = v_form.workspace_id and v_form.fields::jsonb ? c.name and trim(p_values ->> c.name) <> '')
    returning * into v_reader;
  end if;
  v_has_left := v_reader.unsubscribed_at is not null;
  v_is_member := exists (select from public.heraldo_audience_subscribers where audience_id = v_audience.id and subscriber_id = v_reader.id and confirmed_at is not null);

  if v_has_left or v_audience.double_optin and not v_is_member then
    insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at, form_id)
    values (v_audience.id, v_form.workspace_id, v_reader.id, null, p_id)
    on conflict (audience_id, subscriber_id) do update set confirmed_at = null, form_id = excluded.form_id;
    perform app.heraldo_ask_to_confirm(v_audience, v_email);
  elsif not v_is_member then
    insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at, form_id)
    values (v_audience.id, v_form.workspace_id, v_reader.id, now(), p_id)
    on conflict (audience_id, subscriber_id) do update set confirmed_at = now(), form_id = excluded.form_id;
  elsif not exists (select from public.heraldo_automation_contacts where subscriber_id = v_reader.id and entered_at > now() - interval '1 day') then
    -- Asked again for what the form promises.
    perform app.heraldo_start(v_form.workspace_id, 'form', p_id::text, array[v_reader.id]);
  end if;

  update public.heraldo_forms set submissions = submissions + 1 where id = p_id;
  update public.heraldo_landing_pages set conversions = conversions + 1 where code = p_page_code and workspace_id = v_form.workspace_id;
  perform app.heraldo_tell_readers(v_form.workspace_id, '{form.submitted}', array[v_reader.id], jsonb_build_object('form', jsonb_build_object('id', v_form.id, 'name', v_form.name)));
  perform app.heraldo_notify(v_form.workspace_id, 'new_subscriber', '%s came in by a form', v_form.name, null, 1);
  return jsonb_build_object('asks_to_confirm', v_audience.double_optin, 'thanks', v_form.texts ->> 'thanks');
end $$;

select app.offer('public.heraldo_submit_form(uuid,jsonb,text,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger guard before insert or update on public.heraldo_sender_identities for each row execute function app.heraldo_guard_identity();
create trigger keep_limit after update or delete on public.heraldo_domain_reputation for each row execute function app.heraldo_keep_limit();
create trigger follow after insert or update of status, sender_domain, strategy, start_date, total_days, daily_volume_start, daily_volume_target
  on public.heraldo_warmup_plans for each row
  -- What the backend itself writes there follows from it.
  when (current_user = 'authenticated') execute function app.heraldo_follow_plan();
create trigger plan after insert or update of last_generated_at, is_scheduled, schedule_cron on public.heraldo_reports for each row execute function app.heraldo_plan_report();
create trigger plan after insert on public.heraldo_exports for each row execute function app.heraldo_plan_export();

create trigger credit after insert on public.heraldo_events for each row when (new.amount is not null) execute function app.heraldo_credit();

create trigger log_added after insert on public.heraldo_suppressions referencing new table as changed for each statement execute function app.heraldo_log_suppressed();
create trigger log_removed after delete on public.heraldo_suppressions referencing old table as changed for each statement execute function app.heraldo_log_lifted();
create trigger log_confirmed after update of confirmed_at on public.heraldo_audience_subscribers for each row
  when (old.confirmed_at is null and new.confirmed_at is not null) execute function app.heraldo_log_confirmed();
create trigger log_forgotten after delete on public.heraldo_subscribers referencing old table as changed for each statement execute function app.heraldo_log_forgotten();

select app.open_mail('heraldo-code', 'app.heraldo_confirm_told');
select app.open_mail('heraldo-check', 'app.heraldo_check_told');
