-- Deleted deals can come back for a month. What became of them meanwhile is told then.
alter table public.dealwright_deals add column outcome_when_deleted text;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  elsif not app.dealwright_is_quiet() then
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
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.dealwright_is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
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
  v_told constant jsonb := jsonb_build_object('id', new.id, 'title', new.title, 'value', new.value, 'currency', new.currency);
  v_stage text;
begin
  if app.dealwright_is_quiet() or new.merged_into is not null then return null; end if;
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

create or replace function public.dealwright_merge_pipelines(p_target_id uuid, p_source_id uuid, p_stages jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid;
  v record;
begin
  select workspace_id into v_workspace_id from public.dealwright_pipelines where id = p_source_id for update;
  perform app.dealwright_require(v_workspace_id, 'admin');
  if p_target_id = p_source_id or not exists (select from public.dealwright_pipelines where id = p_target_id and workspace_id = v_workspace_id) then
    raise exception 'Choose another pipeline of this workspace.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in
    select s.id as source, t.id as target from public.dealwright_stages s
    join public.dealwright_stages t on t.id::text = p_stages ->> s.id::text and t.pipeline_id = p_target_id
    where s.pipeline_id = p_source_id
  loop
    perform app.dealwright_replace_stage(v_workspace_id, v.source, v.target);
  end loop;
  if exists (select from public.dealwright_deals where pipeline_id = p_source_id and deleted_at is null) then
    raise exception 'A stage that holds deals has no place in the other pipeline yet. Choose one for each.' using errcode = 'PT422';
  end if;
  -- What came into it from forms, programs and another CRM goes on into the other one, or requests would be lost unseen.
  update public.dealwright_api_keys set scopes = array_replace(scopes, p_source_id::text, p_target_id::text) where workspace_id = v_workspace_id;
  update public.dealwright_outside_records set record_id = p_target_id where workspace_id = v_workspace_id and record_id = p_source_id;
  perform app.dealwright_keep_deleted(p_source_id, p_target_id);
  delete from public.dealwright_pipelines where id = p_source_id;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_merge_pipelines(uuid,uuid,jsonb)', 'authenticated');

create or replace function public.dealwright_delete_pipeline(p_pipeline_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_workspace_id uuid;
begin
  select workspace_id into v_workspace_id from public.dealwright_pipelines where id = p_pipeline_id for update;
  perform app.dealwright_require(v_workspace_id, 'admin');
  if exists (select from public.dealwright_deals where pipeline_id = p_pipeline_id and deleted_at is null) then
    raise exception 'This pipeline still holds deals. Move or merge them into another one first.' using errcode = 'PT409';
  elsif not exists (select from public.dealwright_pipelines where workspace_id = v_workspace_id and id <> p_pipeline_id) then
    raise exception 'This is the only pipeline.' using errcode = 'PT409';
  end if;
  -- Whoever fills in a form on a website still reaches somebody.
  update public.dealwright_api_keys set scopes = array_replace(scopes, p_pipeline_id::text, (
    select id::text from public.dealwright_pipelines where workspace_id = v_workspace_id and id <> p_pipeline_id order by position, created_at, id limit 1))
  where workspace_id = v_workspace_id and permissions ? 'form';
  perform set_config('app.is_quiet', 'on', true);
  perform app.dealwright_keep_deleted(p_pipeline_id, (
    select id from public.dealwright_pipelines where workspace_id = v_workspace_id and id <> p_pipeline_id order by position, created_at, id limit 1));
  delete from public.dealwright_pipelines where id = p_pipeline_id;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_delete_pipeline(uuid)', 'authenticated');

create or replace function app.dealwright_keep_deleted(p_pipeline_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_deals set (pipeline_id, stage_id) = (
    select pipeline_id, id from public.dealwright_stages where pipeline_id = p_target_id order by position, id limit 1)
  where pipeline_id = p_pipeline_id
$$;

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
  delete from public.dealwright_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;

select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

create or replace function public.dealwright_last_reset(p_workspace_id uuid) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  return (select (l.details ->> 'at')::timestamptz from public.dealwright_audit_log l
    where l.workspace_id = p_workspace_id and l.action = 'reset' and l.created_at > now() - interval '30 days'
      and not exists (select from public.dealwright_audit_log u where u.workspace_id = p_workspace_id and u.action = 'brought back'
        and u.details ->> 'at' = l.details ->> 'at')
    order by l.created_at desc limit 1);
end $$;

select app.offer('public.dealwright_last_reset(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
