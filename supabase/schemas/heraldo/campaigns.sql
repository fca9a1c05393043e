-- What no longer changes once the first letter is written.
create or replace function app.heraldo_digest(p_campaign public.heraldo_campaigns) returns text
language sql immutable set search_path = '' as $$
  select md5(jsonb_build_array(p_campaign.subject, p_campaign.preheader, p_campaign.content, p_campaign.audience_id, p_campaign.segment_id, p_campaign.tags)::text)
    || coalesce(md5(p_campaign.ab_config::text), '')
$$;

-- Who writes, and where answers go, as every newsletter of a workspace says it.
create or replace function app.heraldo_sender_digest(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((select md5(jsonb_build_array(sender_name, sender_email, reply_to, app.heraldo_company(p_workspace_id), company_address)::text)
    from public.heraldo_settings where workspace_id = p_workspace_id), '')
    || coalesce((select md5(jsonb_build_array(from_name, from_email, reply_to_email)::text)
      from public.heraldo_sender_identities where workspace_id = p_workspace_id and is_default), '')
$$;

-- What a review is about: also the texts that a campaign takes from dynamic rules, whom its segment means, and its sender.
create or replace function app.heraldo_reviewed_digest(p_campaign public.heraldo_campaigns) returns text
language sql stable security definer set search_path = '' as $$
  select app.heraldo_digest(p_campaign) || coalesce(md5(nullif(app.heraldo_rules_of(p_campaign), '[]')::text), '')
    || coalesce((select md5(conditions::text) from public.heraldo_segments where id = p_campaign.segment_id), '')
    || app.heraldo_sender_digest(p_campaign.workspace_id)
$$;

-- The dynamic rules whose texts a campaign holds, as far as they decide what its readers see.
create or replace function app.heraldo_rules_of(p_campaign public.heraldo_campaigns) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'is_active', is_active, 'match_content', match_content, 'default_content', default_content,
    'condition_field', condition_field, 'condition_operator', condition_operator, 'condition_value', condition_value) order by id), '[]')
  from public.heraldo_dynamic_content_rules
  where workspace_id = p_campaign.workspace_id
    and id::text in (select jsonb_path_query(p_campaign.content, '$.blocks[*] ? (@.type == "dynamic").content.rule_id') #>> '{}')
$$;

-- People write campaigns; sending them is what functions do, and they keep the status.
create or replace function app.heraldo_guard_campaign() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if old.status not in ('draft', 'archived') or old.sent_at is not null then
      raise exception 'A campaign that went out stays, with what it brought. Archive it instead.' using errcode = 'PT409';
    elsif old.is_automatic and exists (
      select from public.heraldo_automations where workspace_id = old.workspace_id and status <> 'draft' and strpos(nodes::text, old.id::text) > 0)
    then
      raise exception 'An automation sends this email. Take it out there first.' using errcode = 'PT409';
    end if;
    return old;
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.sent_at := null;
    new.needs_approval := false;
    return new;
  end if;
  if (new.status, new.sent_at, new.needs_approval, new.is_automatic) is distinct from (old.status, old.sent_at, old.needs_approval, old.is_automatic) then
    raise exception 'Start, pause or archive a campaign to change where it stands.' using errcode = '42501';
  end if;
  if (old.status in ('sending', 'paused') or old.sent_at is not null) and app.heraldo_digest(new) <> app.heraldo_digest(old) then
    raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
  end if;
  return new;
end $$;

-- Remembers who wrote in a campaign, in whichever way: they don't approve it.
create or replace function app.heraldo_note_writer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.writers := case tg_op when 'UPDATE' then old.writers else '{}' end;
  if auth.uid() <> all (new.writers) and (tg_op = 'INSERT'
    or (new.subject, new.preheader, new.content, new.ab_config) is distinct from (old.subject, old.preheader, old.content, old.ab_config)) then
    new.writers := new.writers || auth.uid();
  end if;
  return new;
end $$;

create or replace function app.heraldo_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.workspace_id := (select workspace_id from public.heraldo_campaigns where id = new.campaign_id);
    new.author_id := auth.uid();
  elsif (new.author_id, new.campaign_id) is distinct from (old.author_id, old.campaign_id)
    or (new.body, new.parent_id) is distinct from (old.body, old.parent_id) and old.author_id <> auth.uid() then
    raise exception 'Only its author can change what this says.' using errcode = '42501';
  end if;
  return new;
end $$;

-- Whether a campaign shows a picture. Readers load it from its public address, so another one in its place would
-- change what was approved, and what lies in their mailboxes already.
create or replace function app.heraldo_shows(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.heraldo_campaigns where workspace_id::text = split_part(p_path, '/', 1) and strpos(content::text, p_path) > 0)
$$;

-- Whether readers have a mail with this picture. It would be missing there.
create or replace function app.heraldo_has_sent(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.heraldo_campaigns where workspace_id::text = split_part(p_path, '/', 1) and strpos(content::text, p_path) > 0
      and (sent_at is not null or is_automatic or status in ('sending', 'paused')))
$$;

-- Why a campaign can't go out, or null.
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

-- How many a campaign would still reach, or whether so many at least: whoever got it before it was cancelled is done.
create or replace function app.heraldo_count_readers(p_campaign public.heraldo_campaigns, p_most int default null) returns int
language plpgsql stable security definer set search_path = '' as $$
declare v_count int;
begin
  -- A value, not "not exists": as a join without fresh statistics, it compares every reader with every letter.
  execute format('select count(*) from (select from (%s) r where %s and %s
    and (select s.id from public.heraldo_sends s where s.campaign_id = $2 and lower(s.email) = lower(r.email) limit 1) is null limit $3) found',
    app.heraldo_source(p_campaign), app.heraldo_reached_sql(p_campaign), app.heraldo_meant_sql(p_campaign))
    into v_count using p_campaign.workspace_id, p_campaign.id, p_most;
  return v_count;
end $$;

-- How many a campaign would reach now, and what is still missing. Its domain may have a limit for today; a sender whom
-- nobody has proven has none, as the mail comes from the server's own address then.
create or replace function public.heraldo_check_campaign(p_campaign_id uuid)
returns table (recipients int, gap text, per_day int, sent_today int, domain text, unproven_sender text) language sql stable security definer set search_path = '' as $$
  select app.heraldo_count_readers(c), app.heraldo_gap(c), d.daily_send_limit,
    coalesce((select count from app.mail_counts where key = c.workspace_id || ' ' || d.domain and since = date_trunc('day', now(), 'UTC')), 0)::int, d.domain,
    case when app.sending_domain(c.workspace_id, sender.from_email) is null then sender.from_email end
  from public.heraldo_campaigns c cross join lateral public.heraldo_sender(c.workspace_id) sender left join public.heraldo_domain_reputation d
    on d.workspace_id = c.workspace_id and d.domain = app.sending_domain(c.workspace_id, sender.from_email)
  where c.id = p_campaign_id and c.workspace_id = any (app.my_workspaces())
$$;
select app.offer('public.heraldo_check_campaign(uuid)', 'authenticated');

create or replace function public.heraldo_start_campaign(p_campaign_id uuid, p_at timestamptz default null) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.heraldo_campaigns where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor'))) then
    raise exception 'Only editors of this workspace can send its campaigns.' using errcode = '42501';
  end if;
  return app.heraldo_start_sending(p_campaign_id, p_at);
end $$;
select app.offer('public.heraldo_start_campaign(uuid,timestamp with time zone)', 'authenticated');

-- Has a campaign sent, now or at a time. A second press finds the job of the first.
create or replace function app.heraldo_start_sending(p_campaign_id uuid, p_at timestamptz) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_gap text;
begin
  select * into v_campaign from public.heraldo_campaigns where id = p_campaign_id for update;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused');
  if found then return v_job; end if;

  v_gap := coalesce(app.heraldo_gap(v_campaign),
    case when app.heraldo_count_readers(v_campaign, 1) = 0 then 'There is nobody to write to: no reader of this list can be reached.' end);
  if v_gap is not null then raise exception '%', v_gap using errcode = 'PT409'; end if;

  insert into public.heraldo_send_jobs (workspace_id, campaign_id, send_mode, scheduled_at)
  values (v_campaign.workspace_id, p_campaign_id, case when p_at is null then 'now' else 'scheduled' end, p_at) returning * into v_job;
  if p_at is null then
    update public.heraldo_campaigns set status = 'sending', schedule = null where id = p_campaign_id;
  else
    update public.heraldo_campaigns set status = 'scheduled',
      schedule = jsonb_build_object('scheduled_at', p_at, 'send_mode', 'scheduled') where id = p_campaign_id;
    insert into public.heraldo_scheduled_sends (workspace_id, campaign_id, campaign_name, scheduled_at, audience_size)
    values (v_campaign.workspace_id, p_campaign_id, v_campaign.name, p_at, app.heraldo_count_readers(v_campaign))
    on conflict (campaign_id) where status = 'scheduled' do update set scheduled_at = excluded.scheduled_at;
    perform app.heraldo_notify(v_campaign.workspace_id, 'campaign_scheduled', 'Campaign scheduled: ' || v_campaign.name, null, p_campaign_id);
  end if;
  perform public.schedule_work('heraldo-send', jsonb_build_object('job_id', v_job.id), coalesce(p_at, now()), v_job.id::text);
  return v_job;
end $$;

-- Ends the plan of a campaign that has begun, or won't.
create or replace function app.heraldo_end_plan(p_campaign_id uuid, p_is_sent boolean) returns void language sql set search_path = '' as $$
  delete from public.heraldo_scheduled_sends where campaign_id = p_campaign_id and status = 'scheduled' and p_is_sent;
  update public.heraldo_scheduled_sends set status = 'cancelled' where campaign_id = p_campaign_id and status = 'scheduled';
$$;

-- Settles what a job sends and to whom, a thousand readers at a time, so that nobody else waits. From the first call on
-- the campaign stays as it is. True until all of them are written down.
create or replace function public.heraldo_prepare_job(p_job_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_gap text;
begin
  select * into v_job from public.heraldo_send_jobs where id = p_job_id and status in ('queued', 'preparing') for update;
  if not found then return false; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id for update;
  if v_job.status = 'preparing' then return app.heraldo_settle_readers(v_job, v_campaign); end if;

  -- Planned days ago: it may have changed since.
  v_gap := app.heraldo_gap(v_campaign);
  if v_gap is not null then
    perform public.heraldo_fail_job(p_job_id, v_gap);
    return false;
  end if;
  update public.heraldo_send_jobs set status = 'preparing', rules = app.heraldo_rules_of(v_campaign) where id = p_job_id;
  update public.heraldo_campaigns set status = 'sending' where id = v_job.campaign_id;
  return true;
end $$;
select app.offer('public.heraldo_prepare_job(uuid)', 'service_role');

-- Lets the letters of a job go, once it is prepared.
create or replace function public.heraldo_begin_job(p_job_id uuid, p_mailing jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
begin
  update public.heraldo_send_jobs j set status = 'sending', started_at = now(), last_subscriber = default,
    waves = case when exists (
      select from public.mail_senders s where s.workspace_id = j.workspace_id and s.per_day is not null
        and s.address = app.sending_domain(s.workspace_id, p_mailing ->> 'from_email')) then '{80,60,40,20,0}' else '{0}'::int[] end
  where id = p_job_id and status = 'preparing' returning * into v_job;
  if not found then return; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, has_more, from_name, from_email, reply_to, subject, html, footer, pictures)
  select p_job_id, v_job.workspace_id, 'heraldo', true, true, true, true, from_name, from_email, reply_to, subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing);
  perform app.heraldo_begin_test(v_job, v_campaign);
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;
select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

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

-- Pauses, resumes, cancels, archives or restores a campaign, and its job with it. Gives what happened.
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

-- ---------------------------------------------------------------- reviews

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

-- The decision of whoever was asked, or of any editor where it was nobody by name: on the text that they saw, and how new that
-- was, or else on the one that the review was asked for. Nobody decides about what they wrote.
create or replace function public.heraldo_review(
  p_id uuid, p_status text, p_comment text default null, p_checklist jsonb default null, p_seen timestamptz default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_review public.heraldo_approvals;
  v_campaign public.heraldo_campaigns;
  v_digest text;
begin
  select * into v_review from public.heraldo_approvals where id = p_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace review its campaigns.' using errcode = '42501'; end if;
  if p_status not in ('approved', 'changes_requested', 'in_review') then raise exception 'Invalid decision' using errcode = '22023'; end if;
  if v_review.requester_id = auth.uid() then
    raise exception 'Somebody else has to review what you asked for.' using errcode = '42501';
  elsif v_review.reviewer_id <> auth.uid() and exists (
    select from public.workspace_members where workspace_id = v_review.workspace_id and user_id = v_review.reviewer_id
      and app.role_rank(role) >= app.role_rank('editor'))
  then
    raise exception '% was asked to review this.', app.person_label(v_review.reviewer_id) using errcode = '42501';
  end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_review.campaign_id for update;
  if auth.uid() = any (v_campaign.writers) then
    raise exception 'You wrote in this campaign yourself. Somebody else has to review it.' using errcode = '42501';
  end if;
  if p_status = 'approved' then
    v_digest := app.heraldo_reviewed_digest(v_campaign);
    if date_trunc('milliseconds', v_campaign.updated_at) > p_seen then
      raise exception 'This campaign has changed since you opened it. Look at it again.' using errcode = 'PT409';
    elsif p_seen is null and v_digest <> v_review.asked_digest then
      raise exception 'This campaign has changed since the review was asked for. Open it, and decide beside it.' using errcode = 'PT409';
    end if;
  end if;
  update public.heraldo_approvals set status = p_status, reviewed_at = now(), reviewer_comment = nullif(trim(p_comment), ''),
    reviewer_id = auth.uid(), reviewer_email = (select email from public.profiles where user_id = auth.uid()),
    checklist = coalesce(app.list(p_checklist), checklist), approved_digest = v_digest
  where id = p_id;
  perform app.heraldo_tell(v_review.campaign_id, v_review.requester_id, 'review',
    case p_status when 'approved' then 'Approved' when 'changes_requested' then 'Changes requested' else 'In review' end, nullif(trim(p_comment), ''));
end $$;
select app.offer('public.heraldo_review(uuid,text,text,jsonb,timestamp with time zone)', 'authenticated');

-- Takes a request back, as long as nobody has decided. Whoever asked still needs somebody's approval; an admin who
-- didn't ask can do without.
create or replace function public.heraldo_withdraw_review(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  delete from public.heraldo_approvals where id = p_id and status in ('pending', 'in_review')
    and (requester_id = auth.uid() and workspace_id = any (app.my_workspaces('editor')) or workspace_id = any (app.my_workspaces('admin')))
  returning * into v_review;
  if not found then raise exception 'Only an open request can be taken back, by whoever asked or an admin.' using errcode = '42501'; end if;
  if v_review.requester_id is distinct from auth.uid() then
    update public.heraldo_campaigns set needs_approval = false where id = v_review.campaign_id;
  end if;
end $$;
select app.offer('public.heraldo_withdraw_review(uuid)', 'authenticated');

-- ---------------------------------------------------------------- versions

create or replace function public.heraldo_save_version(p_campaign_id uuid, p_summary text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare v_number int;
begin
  -- Two who save at once get one number each.
  perform from public.heraldo_campaigns where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  insert into public.heraldo_campaign_versions (workspace_id, campaign_id, version_number, change_summary, name, subject, preheader, content)
  select workspace_id, id, (select coalesce(max(version_number), 0) + 1 from public.heraldo_campaign_versions where campaign_id = p_campaign_id),
    nullif(trim(p_summary), ''), name, subject, preheader, content
  from public.heraldo_campaigns where id = p_campaign_id returning version_number into v_number;
  return v_number;
end $$;
select app.offer('public.heraldo_save_version(uuid,text)', 'authenticated');

-- Brings back a version, after keeping what it replaces.
create or replace function public.heraldo_restore_version(p_version_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare v public.heraldo_campaign_versions;
begin
  select * into v from public.heraldo_campaign_versions where id = p_version_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if not exists (select from public.heraldo_campaigns where id = v.campaign_id and status in ('draft', 'scheduled')) then
    raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
  end if;
  perform public.heraldo_save_version(v.campaign_id, format('Before going back to v%s', v.version_number));
  update public.heraldo_campaigns set name = coalesce(v.name, name), subject = coalesce(v.subject, subject), preheader = coalesce(v.preheader, preheader),
    content = case when jsonb_typeof(v.content -> 'blocks') = 'array' then v.content else content end
  where id = v.campaign_id;
  return v.version_number;
end $$;
select app.offer('public.heraldo_restore_version(uuid)', 'authenticated');
