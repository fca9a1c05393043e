-- What colleagues could still do in each other's name, and to people who had left.

-- What readers chose whose rows are gone.
create table app.heraldo_kept_choices (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  email text not null,
  choices jsonb not null,
  primary key (workspace_id, email)
);
-- Whom a segment meant when its campaign began.
alter table public.heraldo_send_jobs add column conditions jsonb;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_review(uuid,text,text,jsonb);

drop function app.heraldo_reached_sql(heraldo_campaigns);

create or replace function app.is_address(p_text text) returns boolean language sql immutable set search_path = '' as $$
  select p_text ~ '^[^@]+@[^@]*[^@.]$' and p_text !~ '[][\s<>"(),:;\\\u00AD\u200B-\u200F\u2060\u3002\uFF0E\uFF61\uFEFF]'
$$;

create or replace function app.is_suppressed(p_workspace_id uuid, p_email text) returns boolean
language sql stable set search_path = '' as $$
  select not app.is_address(trim(p_email)) or exists (
    select from public.heraldo_suppressions
    where workspace_id = p_workspace_id and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', lower(trim(p_email))), ('domain', split_part(lower(trim(p_email)), '@', 2)))
  )
$$;

create or replace function app.dealwright_follow_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_owner constant uuid := case when tg_op = 'UPDATE' then old.owner_id end;
  v_has_moved constant boolean := tg_op = 'UPDATE' and new.stage_id <> old.stage_id;
  v_told constant jsonb := jsonb_build_object('id', new.id, 'title', new.title, 'value', new.value, 'currency', new.currency);
  v_stage text;
begin
  -- A deleted deal's mails and rules end when the next of them is due, so that "Undo" brings them back as well.
  if app.dealwright_is_quiet() or new.merged_into is not null or new.deleted_at is not null then return null; end if;
  if v_has_moved then
    select name into v_stage from public.dealwright_stages where id = new.stage_id;
    insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, stage_id, created_by)
    values (new.workspace_id, new.id, 'stage_change', 'Moved to ' || v_stage, now(), new.stage_id, auth.uid());
  end if;
  if tg_op = 'INSERT' and new.is_imported then return null; end if;

  if tg_op = 'INSERT' then
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.created', jsonb_build_object('deal', v_told));
    perform app.dealwright_start_rules(new, 'deal_created');
  elsif v_has_moved then
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.stage_changed', jsonb_build_object('deal', v_told, 'stage', v_stage));
    perform app.dealwright_start_rules(new, 'stage_changed');
  end if;
  if new.outcome <> v_was and new.outcome <> 'open' then
    perform app.dealwright_end_runs(new.id, 'sequence');
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.' || new.outcome,
      jsonb_build_object('deal', v_told || jsonb_build_object('reason', new.outcome_reason), 'outcome', new.outcome));
    perform app.dealwright_start_rules(new, 'deal_' || new.outcome);
  elsif new.outcome = 'open' and (tg_op = 'INSERT' or v_has_moved) then
    perform app.dealwright_start_triggers(new);
  end if;
  if new.owner_id is distinct from v_owner and new.owner_id is distinct from auth.uid() then
    perform app.dealwright_notify(new.owner_id, new.workspace_id, 'assigned', 'A deal is yours now', new.title, new.id);
  end if;
  return null;
end $$;

create or replace function app.dealwright_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.workspace_id := (select workspace_id from public.dealwright_deals where id = new.deal_id);
    new.user_id := auth.uid();
    return new;
  end if;
  if new.content <> old.content or new.user_id <> old.user_id or new.deal_id <> old.deal_id or new.parent_id is distinct from old.parent_id then
    if old.user_id is distinct from auth.uid() or new.user_id <> old.user_id or new.deal_id <> old.deal_id then
      raise exception 'Only its author can change this comment.' using errcode = '42501';
    end if;
    new.is_edited := true;
  else
    new.is_edited := old.is_edited;
  end if;
  return new;
end $$;

create or replace function app.dealwright_write_mail(
  p_deal public.dealwright_deals, p_author_id uuid, p_to text, p_mail jsonb, p_template text
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := trim(p_to);
  v_id uuid;
begin
  if coalesce(v_to, '') !~ '^[^\s@,;<>]+@[^\s@,;<>]+$' then
    raise exception 'This is no e-mail address.' using errcode = 'PT422';
  elsif p_author_id is null then
    raise exception 'Nobody answers for this rule’s mails yet. Switch it off and on again to send them in your name.' using errcode = '42501';
  elsif app.is_suppressed(p_deal.workspace_id, v_to) then
    raise exception 'This address can’t be written to: its mail came back, or its owner asked for no more.' using errcode = 'PT422';
  elsif not exists (
    select from public.workspace_members where workspace_id = p_deal.workspace_id and user_id = p_author_id
      and app.role_rank(role) >= app.role_rank('editor'))
  then
    raise exception 'Whoever this would be sent for may not write for the workspace any more.' using errcode = '42501';
  end if;
  perform public.count_letter(v_to, p_author_id, p_deal.workspace_id, 'deal ' || p_deal.id);
  v_id := app.send_letter('dealwright', p_deal.workspace_id, v_to, p_mail);
  insert into public.dealwright_email_sends (id, workspace_id, deal_id, contact_id, sent_by, to_email, subject, template_name, opens, clicks, replies)
  values (v_id, p_deal.workspace_id, p_deal.id, p_deal.contact_id, p_author_id, v_to, p_mail ->> 'subject', p_template,
    case when p_mail -> 'counts_opens' = 'true' then 0 end, case when p_mail -> 'counts_opens' = 'true' then 0 end,
    case when p_mail -> 'counts_replies' = 'true' then 0 end);
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (p_deal.workspace_id, p_deal.id, 'email', left('Email: ' || (p_mail ->> 'subject'), 1000),
    format(E'To: %s\n\n%s', v_to, p_mail ->> 'plain'), now(), p_author_id);
  perform app.dealwright_count_engagement(p_deal.id);
  return v_id;
end $$;

create or replace function app.dealwright_replace_stage(p_workspace_id uuid, p_source_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_deals set stage_id = p_target_id, pipeline_id = (select pipeline_id from public.dealwright_stages where id = p_target_id)
  where stage_id = p_source_id;
  update public.dealwright_deals set closed_stage_id = p_target_id where workspace_id = p_workspace_id and closed_stage_id = p_source_id;
  update public.dealwright_activities set stage_id = p_target_id where workspace_id = p_workspace_id and stage_id = p_source_id;
  update public.dealwright_stage_triggers set stage_id = p_target_id where stage_id = p_source_id;
  update public.dealwright_outside_records set record_id = p_target_id where workspace_id = p_workspace_id and record_id = p_source_id;
  -- But for whoever signed a rule: a stage can be added under any id, also under somebody's.
  update public.dealwright_settings set value = regexp_replace(value::text, '(?<!"written_by": ")' || p_source_id, p_target_id::text, 'g')::jsonb
  where workspace_id = p_workspace_id and strpos(value::text, p_source_id::text) > 0;
$$;

create or replace function public.dealwright_digest(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with today as (
    select app.dealwright_day(p_workspace_id) as day, coalesce(app.dealwright_zone(p_workspace_id), 'UTC') as zone
  ), own as (
    select * from public.dealwright_deals
    where workspace_id = p_workspace_id and owner_id = p_user_id and outcome = 'open' and deleted_at is null
  )
  select jsonb_build_object(
    'closing', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', expected_close_date) order by expected_close_date), '[]')
      from (select own.* from own, today where expected_close_date <= day + 7 order by expected_close_date limit 20) d),
    'due', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', (scheduled_at at time zone zone)::date) order by scheduled_at), '[]')
      from (select a.*, zone from today, public.dealwright_activities a join own on own.id = a.deal_id and own.workspace_id = a.workspace_id
        where a.completed_at is null and a.deleted_at is null and a.scheduled_at < (day + 1)::timestamp at time zone zone and a.type <> 'stage_change' order by a.scheduled_at limit 20) a))
$$;

select app.offer('public.dealwright_digest(uuid,uuid)', 'service_role');

create or replace function public.use_dealwright_key(p_digest text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_key public.dealwright_api_keys;
begin
  update public.dealwright_api_keys set
    last_used_at = now(), minute = date_trunc('minute', now()),
    calls = case when minute = date_trunc('minute', now()) then calls + 1 else 1 end
  where key_hash = p_digest and coalesce(expires_at > now(), true) returning * into v_key;
  if v_key.id is null then return null; end if;
  return jsonb_build_object('id', v_key.id, 'workspace_id', v_key.workspace_id, 'permissions', v_key.permissions,
    'is_over', v_key.calls > v_key.rate_limit_per_min, 'is_first_over', v_key.calls = v_key.rate_limit_per_min + 1);
end $$;

select app.offer('public.use_dealwright_key(text)', 'service_role');

create or replace function app.dealwright_sign_rules() returns trigger language plpgsql set search_path = '' as $$
begin
  -- Under another name, nobody had signed them.
  new.value := app.dealwright_signed_rules(new.value, case when tg_op = 'UPDATE' and old.key = new.key then old.value end);
  return new;
end $$;

create or replace function app.dealwright_start_rules(p_deal public.dealwright_deals, p_trigger text) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, 'rule', r ->> 'id', r ->> 'name', r, (select id from auth.users where id::text = r ->> 'written_by'))
  from public.dealwright_settings s, jsonb_array_elements(app.list(s.value)) r
  where s.workspace_id = p_deal.workspace_id and s.key = 'automations' and r ->> 'trigger' = p_trigger and r -> 'enabled' = 'true'
$$;

create or replace function app.dealwright_own_words() returns trigger language plpgsql set search_path = '' as $$
begin
  if (new.sequence_config, new.stage_id, new.trigger_type) <> (old.sequence_config, old.stage_id, old.trigger_type)
    or new.is_active and not old.is_active then new.created_by := auth.uid(); end if;
  return new;
end $$;

create or replace function public.dealwright_settle_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.dealwright_runs;
  v_deal public.dealwright_deals;
  v_value constant text := p_act ->> 'value';
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
begin
  select * into v_run from public.dealwright_runs
  where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_deal from public.dealwright_deals where id = v_run.deal_id for update;
  if v_deal.deleted_at is not null then
    update public.dealwright_runs set status = 'ended' where id = p_run_id;
    return;
  end if;
  perform set_config('app.round', v_run.round::text, true);
  begin
    case p_act ->> 'type'
      when 'change_label' then
        update public.dealwright_deals set labels = array_remove(labels, v_value) || v_value where id = v_deal.id and v_value <> '';
      when 'change_priority' then
        update public.dealwright_deals set priority = v_value where id = v_deal.id;
      when 'move_to_stage' then
        update public.dealwright_deals set stage_id = v_value::uuid where id = v_deal.id and stage_id <> v_value::uuid;
      when 'log_activity' then
        insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, created_by)
        values (v_deal.workspace_id, v_deal.id, 'note', v_value, now(), null);
      when 'send_notification' then
        perform app.dealwright_notify(coalesce(v_deal.owner_id, v_run.author_id), v_deal.workspace_id, 'rule', v_value, v_deal.title, v_deal.id);
      when 'send_email' then
        perform app.dealwright_write_mail(v_deal, v_run.author_id, v_deal.contact_email, p_act -> 'mail', v_run.name);
      else null;
    end case;
  exception
    when sqlstate 'PT429' then
      -- Too many letters for now: this step is done later.
      p_move := jsonb_build_object('next', coalesce(p_act ->> 'step', v_run.step), 'state', 'paused');
      v_due := now() + interval '1 hour';
    when others then
      v_error := sqlerrm;
  end;
  perform set_config('app.round', '', true);

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    -- Its author may have left, or never been known.
    perform app.dealwright_notify(
      coalesce((select user_id from public.workspace_members where workspace_id = v_deal.workspace_id and user_id = v_run.author_id), v_deal.owner_id,
        (select user_id from public.workspace_members where workspace_id = v_deal.workspace_id and role = 'owner' limit 1)),
      v_deal.workspace_id, 'failed',
      format('“%s” stopped', v_run.name), v_error, v_deal.id);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');

create or replace function app.dealwright_remind(p_workspace_id uuid, p_since date) returns void
language sql security definer set search_path = '' as $$
  with today as (
    select app.dealwright_day(p_workspace_id) as day
  ), reminder as (
    -- Whole days of a sensible number: one that can't be read would end every later day's work.
    select r ->> 'type' as type, coalesce(substring(r ->> 'inactivityDays' from '^\d{1,4}')::int, 7) as quiet_days,
      coalesce(substring(r ->> 'closeDateDays' from '^\d{1,4}')::int, 0) * case r ->> 'closeDateDirection' when 'after' then 1 else -1 end as shift,
      coalesce(nullif(r ->> 'notificationMessage', ''), r ->> 'name') as message
    from jsonb_array_elements(coalesce(
      (select app.list(value) from public.dealwright_settings where workspace_id = p_workspace_id and key = 'smartReminders'),
      app.setting_defaults() #> '{dealwright,smartReminders}')) r
    where r -> 'enabled' = 'true'
  ), deal as (
    select d.*, app.dealwright_day(p_workspace_id, greatest(d.created_at, (
      select max(coalesce(a.completed_at, a.scheduled_at)) from public.dealwright_activities a
      where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type <> 'stage_change' and a.deleted_at is null))) as last_day
    from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.outcome = 'open' and d.deleted_at is null and d.owner_id is not null
  )
  select app.dealwright_notify(deal.owner_id, p_workspace_id, 'reminder', reminder.message, deal.title, deal.id)
  from deal cross join reminder cross join today
  where case reminder.type when 'inactivity' then deal.last_day + reminder.quiet_days else deal.expected_close_date + reminder.shift end
    between p_since + 1 and today.day
$$;

create or replace function app.dealwright_note_records() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  execute format($q$
    select app.dealwright_note(workspace_id, action, %1$L, case count(*) when 1 then min(id::text) end, case count(*) when 1 then min(title) end,
      case when count(*) > 1 then jsonb_build_object('count', count(*)) else '{}' end)
    from (select n.workspace_id, n.id, n.%2$I as title, case
        when n.merged_into is not null and o.merged_into is null then 'merged'
        when n.deleted_at is not null and o.deleted_at is null then 'deleted'
        when n.deleted_at is null and o.deleted_at is not null then 'restored' %3$s end as action
      from after n join before o using (id)) changed
    where action is not null group by workspace_id, action$q$, tg_argv[0], tg_argv[1],
    case tg_argv[0] when 'deal' then 'when n.outcome <> o.outcome then case n.outcome when ''open'' then ''reopened'' else n.outcome end
        when n.outcome <> ''open'' and (n.value, n.currency, n.owner_id, n.closed_at) is distinct from (o.value, o.currency, o.owner_id, o.closed_at)
          then ''changed''' else '' end);
  return null;
end $$;

create or replace function public.dealwright_log_action(
  p_workspace_id uuid, p_action text, p_entity_type text, p_entity_title text default null, p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, case p_action when 'imported' then 'editor' else 'viewer' end);
  if p_action not in ('exported', 'imported') or pg_column_size(p_details) > 2000 then
    raise exception 'This is noted by itself.' using errcode = '42501';
  end if;
  perform app.dealwright_note(p_workspace_id, p_action, left(p_entity_type, 50), null, p_entity_title, p_details);
end $$;

select app.offer('public.dealwright_log_action(uuid,text,text,text,jsonb)', 'authenticated');

create or replace function public.dealwright_reset(p_workspace_id uuid) returns timestamptz
language plpgsql security definer set search_path = '' as $$
declare v_at constant timestamptz := now();
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_activities set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  update public.dealwright_contacts set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  update public.dealwright_deals set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  perform app.dealwright_note(p_workspace_id, 'reset', 'workspace', null, null, jsonb_build_object('at', v_at));
  perform set_config('app.is_quiet', '', true);
  return v_at;
end $$;

select app.offer('public.dealwright_reset(uuid)', 'authenticated');

create or replace function app.heraldo_sender_digest(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((select md5(jsonb_build_array(sender_name, sender_email, reply_to, company_name, company_address)::text)
    from public.heraldo_settings where workspace_id = p_workspace_id), '')
$$;

create or replace function app.heraldo_reviewed_digest(p_campaign public.heraldo_campaigns) returns text
language sql stable security definer set search_path = '' as $$
  select app.heraldo_digest(p_campaign) || coalesce(md5(nullif(app.heraldo_rules_of(p_campaign), '[]')::text), '')
    || coalesce((select md5(conditions::text) from public.heraldo_segments where id = p_campaign.segment_id), '')
    || app.heraldo_sender_digest(p_campaign.workspace_id)
$$;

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

create or replace function app.heraldo_shows(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.heraldo_campaigns where workspace_id::text = split_part(p_path, '/', 1) and strpos(content::text, p_path) > 0)
$$;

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
    total_recipients = app.heraldo_count_readers(v_campaign) where id = p_job_id;
  update public.heraldo_campaigns set status = 'sending' where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_review(
  p_id uuid, p_status text, p_comment text default null, p_checklist jsonb default null, p_seen timestamptz default null
) returns void language plpgsql security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where id = p_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace review its campaigns.' using errcode = '42501'; end if;
  if p_status not in ('approved', 'changes_requested', 'in_review') then raise exception 'Invalid decision' using errcode = '22023'; end if;
  if v_review.requester_id = auth.uid() then
    raise exception 'Somebody else has to review what you asked for.' using errcode = '42501';
  elsif p_status = 'approved' and exists (
    select from public.heraldo_campaigns where id = v_review.campaign_id and date_trunc('milliseconds', updated_at) > p_seen)
  then
    raise exception 'This campaign has changed since you opened it. Look at it again.' using errcode = 'PT409';
  end if;
  update public.heraldo_approvals a set status = p_status, reviewed_at = now(), reviewer_comment = nullif(trim(p_comment), ''),
    reviewer_id = auth.uid(), reviewer_email = (select email from public.profiles where user_id = auth.uid()),
    checklist = coalesce(app.list(p_checklist), checklist),
    approved_digest = case p_status when 'approved' then (select app.heraldo_reviewed_digest(c) from public.heraldo_campaigns c where c.id = a.campaign_id) end
  where id = p_id;
  perform app.heraldo_tell(v_review.campaign_id, v_review.requester_id, 'review',
    case p_status when 'approved' then 'Approved' when 'changes_requested' then 'Changes requested' else 'In review' end, nullif(trim(p_comment), ''));
end $$;

select app.offer('public.heraldo_review(uuid,text,text,jsonb,timestamp with time zone)', 'authenticated');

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
    ) found $f$, v_source, v_part, app.heraldo_reached_sql(v_campaign, v_job.conditions))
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

create or replace function app.heraldo_reached_sql(p_campaign public.heraldo_campaigns, p_conditions jsonb default null) returns text
language sql stable set search_path = '' as $$
  select 'r.unsubscribed_at is null and r.bounce_type is distinct from ''hard''
    and not exists (select from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''email''
      and s.value = lower(r.email) and coalesce(s.expires_at > now(), true))
    and not exists (select from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''domain''
      and s.value = split_part(lower(r.email), ''@'', 2) and coalesce(s.expires_at > now(), true))
    and (not exists (select from public.heraldo_audience_subscribers a
        where a.subscriber_id = r.id and a.confirmed_at is null and a.joined_at = r.created_at)
      or exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is not null)) and '
    || coalesce((select app.filter_sql('public.heraldo_subscribers', coalesce(p_conditions, conditions)) from public.heraldo_segments where id = p_campaign.segment_id), 'true')
$$;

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

create or replace function app.heraldo_guard_subscriber() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_left timestamptz;
begin
  if tg_op = 'UPDATE' and not (old.unsubscribed_at is not null and new.unsubscribed_at is null or lower(new.email) <> lower(old.email)) then return new; end if;
  if not app.is_address(new.email) then
    raise exception '“%” is no e-mail address.', new.email using errcode = 'PT422';
  end if;
  select created_at into v_left from public.heraldo_suppressions
  where workspace_id = new.workspace_id and entry_type = 'email' and value = lower(new.email) and source = 'reader';
  if found and new.unsubscribed_at is null then new.unsubscribed_at := v_left; end if;
  return new;
end $$;

create or replace function app.heraldo_keep_choices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.heraldo_kept_choices (workspace_id, email, choices)
  select w.id, lower(old.email), to_jsonb(p) from public.heraldo_subscriber_preferences p
  -- One that is being deleted itself takes everything along.
  join public.workspaces w on w.id = p.workspace_id where p.subscriber_id = old.id
  on conflict (workspace_id, email) do update set choices = excluded.choices;
  return case tg_op when 'DELETE' then old else new end;
end $$;

create or replace function app.heraldo_bring_choices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_subscriber_preferences
  select (jsonb_populate_record(null::public.heraldo_subscriber_preferences, k.choices || jsonb_build_object('subscriber_id', a.id))).*
  from added a join app.heraldo_kept_choices k on k.workspace_id = a.workspace_id and k.email = lower(a.email);
  return null;
end $$;

create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_job_id uuid default null, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid()
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;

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
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}')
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
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;

select app.offer('public.heraldo_import_rows(uuid,jsonb,text[],text,jsonb,uuid,uuid)', 'authenticated');

create or replace function app.heraldo_short(p_conditions jsonb) returns jsonb language plpgsql immutable set search_path = '' as $$
begin
  if length(p_conditions::text) > 20000 then raise exception 'These are too many conditions.' using errcode = 'PT413'; end if;
  return p_conditions;
end $$;

create or replace function public.heraldo_count_segment(p_workspace_id uuid, p_conditions jsonb) returns int
language plpgsql stable security definer set search_path = '' as $$
declare v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
    app.filter_sql('public.heraldo_subscribers', app.heraldo_short(p_conditions))) into v_count using p_workspace_id;
  return v_count;
end $$;

select app.offer('public.heraldo_count_segment(uuid,jsonb)', 'authenticated');

create or replace function public.heraldo_find_readers(
  p_workspace_id uuid, p_search text default '', p_audience_id uuid default null, p_conditions jsonb default null, p_from int default 0, p_most int default 100
) returns table (reader jsonb, total int) language plpgsql stable security definer set search_path = '' as $$
declare
  v_where text := app.filter_sql('public.heraldo_subscribers', coalesce(app.heraldo_short(p_conditions), '{}'));
  v_total int;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  if trim(p_search) <> '' then
    v_where := v_where || format(' and strpos(lower(concat_ws('' '', r.email, r.first_name, r.last_name, array_to_string(r.tags, '' ''))), %L) > 0', lower(trim(p_search)));
  end if;
  if p_audience_id is not null then
    v_where := v_where || format(' and exists (select from public.heraldo_audience_subscribers a where a.audience_id = %L and a.subscriber_id = r.id)', p_audience_id);
  end if;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and %s', v_where) into v_total using p_workspace_id;
  return query execute format('select to_jsonb(r), $2 from public.heraldo_subscribers r where r.workspace_id = $1 and %s
    order by r.created_at desc, r.id offset $3 limit $4', v_where) using p_workspace_id, v_total, p_from, least(p_most, 500);
end $$;

select app.offer('public.heraldo_find_readers(uuid,text,uuid,jsonb,int,int)', 'authenticated');

create or replace function app.heraldo_run_rule(p_rule public.heraldo_engagement_rules) returns int
language plpgsql set search_path = '' as $$
declare
  v_filter constant jsonb := jsonb_build_object('logic', 'and', 'conditions', jsonb_build_array(
    jsonb_build_object('field', p_rule.trigger_field, 'operator', p_rule.operator, 'value', p_rule.threshold)));
  v_ids uuid[];
begin
  -- One that is unfinished would act on everyone.
  if app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return 0; end if;
  execute format('select array_agg(r.id) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s
    and not exists (select from app.heraldo_rule_acts a where a.rule_id = $2 and a.subscriber_id = r.id and a.acted_at > now() - $3 * interval ''1 day'')',
    app.filter_sql('public.heraldo_subscribers', v_filter)) into v_ids using p_rule.workspace_id, p_rule.id, least(p_rule.cooldown_days, 36500);
  update public.heraldo_subscribers set
    tags = case p_rule.action_type when 'add_tag' then array_remove(tags, p_rule.action_value) || p_rule.action_value
      when 'remove_tag' then array_remove(tags, p_rule.action_value) else tags end,
    lifecycle_stage = case p_rule.action_type when 'set_stage' then p_rule.action_value else lifecycle_stage end
  where id = any (v_ids);
  insert into app.heraldo_rule_acts (rule_id, subscriber_id) select p_rule.id, unnest(v_ids)
  on conflict (rule_id, subscriber_id) do update set acted_at = now();
  update public.heraldo_engagement_rules set last_run_at = now() where id = p_rule.id;
  return coalesce(array_length(v_ids, 1), 0);
end $$;
set check_function_bodies = on;
-- End of the functions.

-- ---------------------------------------------------------------- CRM

-- Also where another setting is renamed to this one.
drop trigger sign_rules on public.dealwright_settings;
create trigger sign_rules before insert or update on public.dealwright_settings
  for each row when (current_user = 'authenticated' and new.key = 'automations' and jsonb_typeof(new.value) = 'array')
  execute function app.dealwright_sign_rules();

-- The way of a deal through its stages is written by the database, and figures are counted from it.
create policy moves_write_themselves on public.dealwright_activities as restrictive for insert to authenticated
  with check (type <> 'stage_change');
create policy moves_stay on public.dealwright_activities as restrictive for update to authenticated
  using (type <> 'stage_change');
create policy moves_stay_listed on public.dealwright_activities as restrictive for delete to authenticated
  using (type <> 'stage_change');

-- Whoever can read a proposal's link can answer for the customer.
create policy for_senders on public.dealwright_deal_shares as restrictive for select to authenticated
  using (workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));

-- Everybody's page holds all deals, so one of many megabytes would keep thirty people waiting.
alter table public.dealwright_deals add constraint modest_texts check (length(notes) <= 200000
  and greatest(length(contact_name), length(contact_email), length(company_name), length(outcome_reason)) <= 5000) not valid;
alter table public.dealwright_deal_shares add constraint modest_texts check (
  length(title) <= 1000 and length(description) <= 200000 and length(branding::text) + length(settings::text) <= 20000) not valid;

-- A day that failed planned none after it.
select app.dealwright_plan_day(workspace_id) from public.dealwright_pipelines group by workspace_id;

-- ---------------------------------------------------------------- newsletters

create trigger keep_choices before delete or update of email on public.heraldo_subscribers
  for each row execute function app.heraldo_keep_choices();
create trigger bring_choices after insert on public.heraldo_subscribers referencing new table as added
  for each statement execute function app.heraldo_bring_choices();

-- What was approved before was approved with the sender as it is.
update public.heraldo_approvals set approved_digest = approved_digest || app.heraldo_sender_digest(workspace_id) where approved_digest is not null;

-- What colleagues said goes with nobody else's comment.
create policy own_to_remove on public.heraldo_comments as restrictive for delete to authenticated
  using (author_id = (select auth.uid()));
alter table public.heraldo_comments drop constraint heraldo_comments_parent_id_fkey,
  add constraint heraldo_comments_parent_id_fkey foreign key (parent_id) references public.heraldo_comments (id) on delete set null;

create policy "heraldo-assets stay as they are" on storage.objects as restrictive for update to authenticated
  using (bucket_id <> 'heraldo-assets');
create policy "heraldo-assets are not replaced" on storage.objects as restrictive for insert to authenticated
  with check (bucket_id <> 'heraldo-assets' or not app.heraldo_shows(name));

alter table public.heraldo_segments add constraint few_conditions check (length(conditions::text) <= 20000) not valid;

-- ---------------------------------------------------------------- both

-- Among days and moments are "infinity" and some before our era. No page can write them, so one such row would take
-- a whole list from everyone who opens it.
do $$
declare v record;
begin
  for v in
    select attrelid::regclass as name, string_agg(quote_ident(attname), ', ') as columns
    from pg_attribute join pg_class c on c.oid = attrelid
    where relnamespace = 'public'::regnamespace and relkind = 'r' and relname ~ '^(dealwright|heraldo)_'
      and attnum > 0 and not attisdropped and attgenerated = '' and atttypid in ('date'::regtype, 'timestamptz'::regtype)
    group by 1
  loop
    execute format('alter table %1$s add constraint days_of_our_time
      check (least(%2$s) >= ''1900-01-01'' and greatest(%2$s) <= ''2999-12-31'') not valid', v.name, v.columns);
  end loop;
end $$;
