-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.dealwright_notify(uuid,uuid,text,text,text,uuid);

drop function app.dealwright_is_quiet();

create or replace function app.happened(
  p_record anyelement, p_event text, p_people uuid[] default '{}', p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_records constant jsonb[] := app.records_in(p_record);
  v_workspace_id constant uuid := v_records[1] ->> 'workspace_id';
  v_actor constant text := nullif(current_setting('app.actor', true), '');
  v_actor_id constant uuid := case when v_actor is null then auth.uid() end;
  v_details constant jsonb := coalesce(p_details, '{}') - '{by,notice,notices,place,severity}'::text[];
  v_kind app.histories;
  v_present uuid[];
begin
  -- An update that left these columns as they were.
  if v_records = '{}' or v_details -> 'changes' = '{}' then return; end if;
  v_kind := app.history_kind(pg_typeof(p_record)::text);

  execute format('select array(select id from public.%I where id = any ($1))', v_kind.record_table)
  into v_present using array(select (r ->> 'id')::uuid from unnest(v_records) r);
  insert into public.history
    (workspace_id, app, scope_id, record_table, record_id, record_title, event, actor_id, actor_name, details, is_gone)
  select v_workspace_id, split_part(v_kind.app, '/', 1), (r ->> v_kind.scope_column)::uuid, v_kind.record_table, (r ->> 'id')::uuid,
    left(r ->> v_kind.title_column, 500), p_event, v_actor_id,
    coalesce(v_actor, case when v_actor_id is null then p_details ->> 'by' else app.person_label(v_actor_id) end), v_details,
    (r ->> 'id')::uuid not in (select unnest(v_present))
  from unnest(v_records) with ordinality e (r, n) order by n;
  if app.is_quiet() then return; end if;

  perform app.add_notices(v_kind, v_records, p_event, p_people, p_details);
  if v_kind.tells is not null then
    perform app.tell_webhooks_of_each(split_part(v_kind.app, '/', 1), v_workspace_id, v_kind.called || '.' || p_event, array(
      select v_details || jsonb_build_object(v_kind.called, (
        select jsonb_object_agg(name, r -> name) from unnest(array['id', v_kind.title_column] || v_kind.tells) name)
        || coalesce(v_details -> v_kind.called, '{}'))
      from unnest(v_records) r));
  end if;
  -- Rules come here.
  if to_regprocedure('app.start_rules(text,uuid,jsonb,text,jsonb)') is not null then
    perform app.start_rules(v_kind.app, v_workspace_id, r, p_event, v_details) from unnest(v_records) r;
  end if;
end $$;

create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_stage public.dealwright_stages;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
  elsif not app.is_quiet() then
    new.created_at := old.created_at;
    new.stage_entered_at := old.stage_entered_at;
    new.closed_stage_id := old.closed_stage_id;
    if old.outcome = 'open' and new.outcome = 'open' and new.stage_id <> old.stage_id then new.stage_entered_at := now(); end if;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- Back to where it was closed, unless somebody chose another stage. The time between doesn't count.
    if new.stage_id = old.stage_id and exists (
      select from public.dealwright_stages where id = old.closed_stage_id and pipeline_id = new.pipeline_id)
    then
      new.stage_id := old.closed_stage_id;
    end if;
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.closed_stage_id := null;
  elsif v_was = 'open' and new.outcome <> 'open' then
    -- An import brings the stage in which it was closed there.
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
  end if;

  if tg_op = 'INSERT' or new.stage_id <> old.stage_id or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where id = new.stage_id and workspace_id = new.workspace_id;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;

  if new.outcome <> v_was then
    if new.outcome = 'open' then
      new.closed_at := null;
      new.outcome_reason := null;
    else
      new.closed_at := coalesce(new.closed_at, now());
      if not (tg_op = 'INSERT' and new.is_imported) then
        new.probability := case new.outcome when 'won' then 100 else 0 end;
        if new.outcome = 'won' then
          select id into new.stage_id from public.dealwright_stages where pipeline_id = new.pipeline_id order by position desc, id desc limit 1;
        end if;
      end if;
    end if;
  end if;
  new.outcome_when_deleted := case when new.deleted_at is null or tg_op = 'INSERT' then null
    when old.deleted_at is null then old.outcome else old.outcome_when_deleted end;
  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  elsif new.outcome <> v_was or new.currency <> old.currency or new.closed_at is distinct from old.closed_at then
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    new.closed_rate := app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, app.dealwright_day(new.workspace_id, new.closed_at));
  else
    new.closed_currency := old.closed_currency;
    new.closed_rate := old.closed_rate;
  end if;
  return new;
end $$;

create or replace function app.dealwright_follow_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_back constant boolean := tg_op = 'UPDATE' and old.deleted_at is not null and new.deleted_at is null;
  -- What happened to a deleted deal was told to nobody, and is news when it comes back.
  v_was constant text := case when v_is_back then coalesce(old.outcome_when_deleted, old.outcome) when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_owner constant uuid := case when tg_op = 'UPDATE' then old.owner_id end;
  v_has_moved constant boolean := tg_op = 'UPDATE' and new.stage_id <> old.stage_id;
  v_stage text;
begin
  if app.is_quiet() or new.merged_into is not null then return null; end if;
  -- Also of a deleted deal, which may come back.
  if v_has_moved then
    select name into v_stage from public.dealwright_stages where id = new.stage_id;
    insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, stage_id, created_by)
    values (new.workspace_id, new.id, 'stage_change', 'Moved to ' || v_stage, now(), new.stage_id, auth.uid());
  end if;
  if v_is_back then
    -- What a reset hid together with it.
    update public.dealwright_activities set deleted_at = null where deal_id = new.id and workspace_id = new.workspace_id and deleted_at = old.deleted_at;
    update public.dealwright_contacts set deleted_at = null
    where id = new.contact_id and workspace_id = new.workspace_id and deleted_at = old.deleted_at and merged_into is null;
  end if;
  -- A deleted deal's mails and rules end when the next of them is due, so that "Undo" brings them back as well.
  if new.deleted_at is not null or tg_op = 'INSERT' and new.is_imported then return null; end if;

  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
    perform app.dealwright_start_rules(new, 'deal_created');
  elsif v_has_moved then
    perform app.happened(new, 'stage_changed', '{}', jsonb_build_object('stage', v_stage));
    perform app.dealwright_start_rules(new, 'stage_changed');
  end if;
  if new.outcome <> v_was and new.outcome <> 'open' then
    perform app.dealwright_end_runs(new.id, 'sequence');
    perform app.happened(new, new.outcome, '{}',
      jsonb_build_object('outcome', new.outcome, 'deal', jsonb_build_object('reason', new.outcome_reason)));
    perform app.dealwright_start_rules(new, 'deal_' || new.outcome);
  elsif new.outcome = 'open' and (tg_op = 'INSERT' or v_has_moved) then
    perform app.dealwright_start_triggers(new);
  end if;
  -- Whoever adds a deal has it, if nobody else does.
  if new.owner_id is distinct from v_owner and (tg_op = 'UPDATE' or new.owner_id is distinct from auth.uid()) then
    perform app.happened(new, 'assigned', app.dealwright_listeners(new.workspace_id, 'assigned', new.owner_id), jsonb_build_object(
      'from', app.person_label(v_owner), 'to', app.person_label(new.owner_id), 'notice', 'A deal is yours now'));
  end if;
  return null;
end $$;

create or replace function app.dealwright_listeners(p_workspace_id uuid, p_event text, variadic p_people uuid[]) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(person), '{}') from unnest(p_people) person where not exists (
    select from public.dealwright_notification_prefs
    where user_id = person and workspace_id = p_workspace_id and p_event = any (muted))
$$;

create or replace function app.dealwright_notify(
  p_deal_id uuid, p_event text, p_person uuid, p_title text, p_message text default null
) returns void language sql security definer set search_path = '' as $$
  select app.notify(d, p_event, app.dealwright_listeners(d.workspace_id, p_event, p_person), jsonb_build_object(
    'notice', p_title, 'message', p_message, 'severity', case p_event when 'failed' then 'warning' end))
  from public.dealwright_deals d where id = p_deal_id
$$;

create or replace function app.dealwright_tell_mentioned() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_notify(new.deal_id, 'mention', person, 'You were mentioned', left(new.content, 200))
  from unnest(app.people_named(new.workspace_id, new.content)) person;
  return null;
end $$;

create or replace function public.dealwright_step_pipedrive(p_workspace_id uuid, p_stood_at text, p_kind text, p_rows jsonb, p_next jsonb) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_import public.dealwright_pipedrive;
  v_counts jsonb := '{}';
  v_stats jsonb;
  v_noun constant text := case p_kind when 'activity' then 'activities' else p_kind || 's' end;
begin
  select * into v_import from public.dealwright_pipedrive where workspace_id = p_workspace_id for update;
  if v_import.step is null or v_import.step || ' ' || v_import.place <> p_stood_at then return false; end if;
  v_stats := v_import.sync_stats;
  if p_kind is not null then
    perform set_config('app.is_quiet', 'on', true);
    v_counts := app.dealwright_take(p_workspace_id, 'pipedrive', p_kind, p_rows);
    perform set_config('app.is_quiet', '', true);
    v_stats := v_stats || jsonb_build_object(
      v_noun || '_processed', coalesce((v_stats ->> (v_noun || '_processed'))::int, 0) + jsonb_array_length(p_rows),
      v_noun || '_created', coalesce((v_stats ->> (v_noun || '_created'))::int, 0) + (v_counts ->> 'created')::int,
      v_noun || '_updated', coalesce((v_stats ->> (v_noun || '_updated'))::int, 0) + (v_counts ->> 'updated')::int,
      'errors', coalesce((v_stats ->> 'errors')::int, 0) + (v_counts ->> 'errors')::int);
    if p_kind = 'stage' then v_stats := v_stats || jsonb_build_object('stages_imported', v_stats -> 'stages_processed'); end if;
  end if;
  update public.dealwright_pipedrive set step = p_next ->> 'step', place = coalesce(p_next ->> 'place', ''),
    sync_stats = v_stats || coalesce(p_next -> 'stats', '{}'), error = null,
    finished_at = case when p_next ->> 'step' is null then now() end
  where workspace_id = p_workspace_id;
  update public.dealwright_integration_connections set last_sync_at = now(), error_message = null,
    status = case when p_next ->> 'step' is null then 'connected' else 'syncing' end
  where workspace_id = p_workspace_id and provider = 'pipedrive';
  if p_next ->> 'step' is null then
    perform app.notify(c, 'import', app.dealwright_listeners(p_workspace_id, 'import', v_import.started_by), jsonb_build_object(
      'notice', 'The import from Pipedrive is done', 'message',
      format('%s deals and %s contacts are new', coalesce(v_stats ->> 'deals_created', '0'), coalesce(v_stats ->> 'contacts_created', '0'))))
    from public.dealwright_integration_connections c where workspace_id = p_workspace_id and provider = 'pipedrive';
  end if;
  return true;
end $$;

select app.offer('public.dealwright_step_pipedrive(uuid,text,text,jsonb,jsonb)', 'service_role');

create or replace function app.dealwright_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_send public.dealwright_email_sends;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e ->> 'error' as error,
      case when e ->> 'event' = 'opened' then 'open' when e ->> 'event' = 'clicked' then 'click' when e ->> 'event' = 'replied' then 'reply'
        when e ->> 'event' = 'bounced' or e ->> 'event' = 'failed' and e ? 'bounce' then 'bounce'
        when e ->> 'event' in ('left', 'complained') then 'unsubscribe' end as type,
      jsonb_strip_nulls(jsonb_build_object('url', e ->> 'url')) as metadata
    from jsonb_array_elements(p_events) e
  loop
    update public.dealwright_email_sends set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.type when 'open' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.type when 'click' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.type when 'reply' then coalesce(replies, 0) + 1 else replies end,
      last_open_at = case v.type when 'open' then greatest(last_open_at, v.at) else last_open_at end
    where id = v.id returning * into v_send;
    continue when v_send.id is null;
    if v.type is not null then
      insert into public.dealwright_email_events (workspace_id, email_send_id, sent_by, event_type, metadata, created_at)
      values (v_send.workspace_id, v_send.id, v_send.sent_by, v.type, v.metadata, v.at);
    end if;
    if v.type in ('reply', 'bounce', 'unsubscribe') then perform app.dealwright_end_runs(v_send.deal_id, 'sequence'); end if;
    if v.type in ('reply', 'bounce') or v.event in ('failed', 'uncertain', 'dropped') then
      perform app.dealwright_notify(v_send.deal_id, case v.type when 'reply' then 'reply' else 'failed' end, v_send.sent_by,
        case v.type when 'reply' then 'Email reply received' else 'An e-mail did not arrive' end,
        format('%s: %s', v_send.to_email, v_send.subject));
    end if;
    perform app.dealwright_count_engagement(v_send.deal_id);
  end loop;
end $$;

create or replace function public.dealwright_daily(p_workspace_id uuid, p_since date default null) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_remind(p_workspace_id, coalesce(p_since, app.dealwright_day(p_workspace_id) - 1));
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_activities where workspace_id = p_workspace_id and deleted_at is not null and updated_at < now() - interval '30 days';
  delete from public.dealwright_api_logs where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;

select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

create or replace function public.dealwright_answer_share(p_share_id uuid, p_name text, p_approves boolean, p_reason text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_share public.dealwright_deal_shares;
begin
  update public.dealwright_deal_shares set
    approved_at = case when p_approves then now() end, approved_by = case when p_approves then left(trim(p_name), 200) end,
    rejected_at = case when not p_approves then now() end,
    rejected_reason = case when not p_approves then nullif(left(trim(p_reason), 2000), '') end
  where id = p_share_id and status = 'active' and coalesce(expires_at > now(), true) and settings -> 'requireApproval' = 'true'
    and approved_at is null and rejected_at is null
  returning * into v_share;
  if v_share.id is null then return null; end if;
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (v_share.workspace_id, v_share.deal_id, 'note', case when p_approves then 'Proposal accepted' else 'Proposal declined' end,
    concat_ws(': ', left(trim(p_name), 200), nullif(left(trim(p_reason), 2000), '')), now(), null);
  perform app.dealwright_notify(v_share.deal_id, 'proposal', v_share.created_by,
    case when p_approves then 'Your proposal was accepted' else 'Your proposal was declined' end, v_share.title);
  return app.dealwright_shown(v_share);
end $$;

select app.offer('public.dealwright_answer_share(uuid,text,boolean,text)', 'service_role');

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
        perform app.dealwright_notify(v_deal.id, 'rule', app.first_here(v_deal.workspace_id, v_deal.owner_id, v_run.author_id), v_value);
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
    perform app.dealwright_notify(v_deal.id, 'failed', app.first_here(v_deal.workspace_id, v_run.author_id, v_deal.owner_id),
      format('“%s” stopped', v_run.name), v_error);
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
      coalesce(nullif(r ->> 'notificationMessage', ''), r ->> 'name', 'Look at this deal') as message
    from jsonb_array_elements(coalesce(
      (select app.list(value) from public.dealwright_settings where workspace_id = p_workspace_id and key = 'smartReminders'),
      app.setting_defaults() #> '{dealwright,smartReminders}')) r
    where r -> 'enabled' = 'true' and r ->> 'type' in ('inactivity', 'close_date')
  ), deal as (
    select d.*, app.dealwright_day(p_workspace_id, greatest(d.created_at, (
      select max(coalesce(a.completed_at, a.scheduled_at)) from public.dealwright_activities a
      where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type <> 'stage_change' and a.deleted_at is null))) as last_day
    from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.outcome = 'open' and d.deleted_at is null and d.owner_id is not null
  )
  select app.dealwright_notify(deal.id, 'reminder', deal.owner_id, reminder.message)
  from deal cross join reminder cross join today
  where case reminder.type when 'inactivity' then deal.last_day + reminder.quiet_days else deal.expected_close_date + reminder.shift end
    between p_since + 1 and today.day
$$;

create or replace function app.dealwright_note_closed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.is_quiet() then return null; end if;
  perform app.dealwright_note(workspace_id, 'added', 'closed deal', case count(*) when 1 then min(id::text) end,
    case count(*) when 1 then min(title) end, case when count(*) > 1 then jsonb_build_object('count', count(*)) else '{}' end)
  from added where outcome <> 'open' group by workspace_id;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Moves stay activities of their deal as well, since figures count them.
select app.keep_history('public.dealwright_deals', 'dealwright', 'deal', 'title', '?deal={id}', p_tells => '{value,currency}'),
  app.keep_history('public.dealwright_integration_connections', 'dealwright', 'connection', 'provider', 'integrations');

insert into public.notices
  (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids, is_read, snoozed_until, created_at)
select user_id, workspace_id, 'dealwright', type, title, message, case type when 'failed' then 'warning' else 'info' end,
  '?deal=' || deal_id, 'dealwright_deals', array_remove(array[deal_id], null), is_read, snoozed_until, created_at
from public.dealwright_notifications;
drop table public.dealwright_notifications;
