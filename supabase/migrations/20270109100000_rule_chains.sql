-- Rules of tasks, tickets and deals act once on a record in a chain that they set off themselves, and end what they
-- began when they are switched off, deleted, or when their deal is no longer what it was.
alter table public.dealwright_runs add column chain_id uuid not null default gen_random_uuid(),
  -- What its deal was when it began.
  add column outcome text not null default 'open';
update public.dealwright_runs set outcome = replace(flow ->> 'trigger', 'deal_', '') where flow ->> 'trigger' in ('deal_won', 'deal_lost');
create unique index on public.dealwright_runs (chain_id, rule_id, deal_id);

alter table public.assistra_runs add column chain_id uuid not null default gen_random_uuid(),
  drop constraint assistra_runs_status_check, add check (status in ('active', 'completed', 'failed', 'ended'));
create unique index on public.assistra_runs (chain_id, rule_id, ticket_id);

alter table public.workstep_automation_logs add column chain_id uuid not null default gen_random_uuid(),
  drop constraint workstep_automation_logs_status_check, add check (status in ('active', 'completed', 'failed', 'ended'));
create unique index on public.workstep_automation_logs (chain_id, automation_id, task_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_start_rules(p_ticket public.assistra_tickets, p_event text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_automation_rules;
  v_holds boolean;
  v_id uuid;
  v_round constant int := app.rule_round();
begin
  if v_round is null then return; end if;
  for v in
    select * from public.assistra_automation_rules
    where workspace_id = p_ticket.workspace_id and trigger_event = p_event and is_enabled order by position, id
  loop
    begin
      execute format('select exists (select from public.assistra_tickets r where id = $1 and %s)',
        app.filter_sql('public.assistra_tickets', jsonb_build_object('conditions', app.list(v.conditions)))) into v_holds using p_ticket.id;
    exception when others then
      -- A rule's fault must not keep a customer's mail from coming in.
      raise warning 'The conditions of the rule % can''t be asked: %', v.id, sqlerrm;
      v_holds := false;
    end;
    continue when not v_holds or not app.knows_conditions(v.conditions);
    insert into public.assistra_runs (workspace_id, ticket_id, rule_id, name, actions, round, chain_id)
    values (p_ticket.workspace_id, p_ticket.id, v.id, v.name, app.list(v.actions), v_round, app.rule_chain())
    on conflict (chain_id, rule_id, ticket_id) do nothing returning id into v_id;
    continue when v_id is null;
    perform public.schedule_work('assistra-run', jsonb_build_object('run_id', v_id, 'lane', p_ticket.id));
  end loop;
end $$;

create or replace function public.assistra_settle_run(p_run_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_runs;
begin
  select * into v from public.assistra_runs where id = p_run_id and status = 'active' for update;
  if v.id is null then return; end if;
  perform app.follow_rule(v.chain_id, v.round), set_config('app.assistra_actor', v.name, true);
  begin
    perform app.assistra_act(v.ticket_id, v.actions, null);
    update public.assistra_runs set status = 'completed' where id = v.id;
  exception
    when sqlstate 'PT429' then
      -- This address got several letters already: a machine may be answering.
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
    when others then
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      insert into public.assistra_notifications (workspace_id, user_id, type, title, body, link)
      select v.workspace_id, user_id, 'failed', format('The rule “%s” stopped', v.name), left(sqlerrm, 500), v.ticket_id from public.workspace_members
      where workspace_id = v.workspace_id and app.role_rank(role) >= app.role_rank('admin');
  end;
  perform app.follow_rule(), set_config('app.assistra_actor', '', true);
end $$;

select app.offer('public.assistra_settle_run(uuid)', 'service_role');

create or replace function app.end_rule_runs() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  execute format('update %s set status = ''ended'' where %I::text = $1 and status = ''active''',
    coalesce(tg_argv[0], 'public.rule_runs'), coalesce(tg_argv[1], 'rule_id')) using old.id::text;
  return coalesce(new, old);
end $$;

create or replace function app.follow_rule(p_chain_id uuid default null, p_round int default null, p_name text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform set_config('app.rule_chain', coalesce(p_chain_id::text, ''), true), set_config('app.round', coalesce(p_round::text, ''), true),
    -- A rule may be called like a colleague.
    set_config('app.actor', case when p_name is null then '' else format('Rule “%s”', p_name) end, true);
end $$;

create or replace function app.rule_round() returns int language sql stable set search_path = '' as $$
  select case when coalesce(before, 0) < 5 then coalesce(before + 1, 0) end
  from (select nullif(current_setting('app.round', true), '')::int as before) r
$$;

create or replace function app.start_rules(p_app text, p_workspace_id uuid, p_record jsonb, p_event text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.rules;
  v_kind app.rule_kinds;
  v_holds boolean;
  v_id uuid;
  v_record_id constant uuid := p_record ->> 'id';
  v_details constant jsonb := coalesce(p_details, '{}');
  v_round constant int := app.rule_round();
begin
  if v_round is null or app.is_quiet() then return; end if;
  for v in
    select * from public.rules
    where workspace_id = p_workspace_id and app = p_app and event = p_event and is_active order by position, created_at, id
  loop
    if v_kind.app is null then select * into v_kind from app.rule_kinds where app = p_app; end if;
    continue when v.scope_id is not null and v.scope_id::text is distinct from p_record ->> v_kind.scope;
    continue when not app.fits_event(v.event_settings, v_details) or not app.knows_conditions(app.step_conditions(v.filter));
    begin
      execute format('select exists (select from %s r where id = $1 and %s)', v_kind.record_table,
        app.filter_sql(v_kind.record_table::regclass, v.filter)) into v_holds using v_record_id;
    exception when others then
      -- A rule's fault must not keep people from their work.
      raise warning 'The conditions of the rule % can''t be asked: %', v.id, sqlerrm;
      v_holds := false;
    end;
    continue when not v_holds;
    insert into public.rule_runs (workspace_id, rule_id, record_id, steps, details, author_id, chain_id, round)
    values (p_workspace_id, v.id, v_record_id, v.steps, v_details, v.written_by, app.rule_chain(), v_round)
    on conflict (chain_id, rule_id, record_id) do nothing returning id into v_id;
    if v_id is not null then
      perform public.schedule_work('rule', jsonb_build_object('run_id', v_id, 'lane', v_record_id));
    end if;
    v_id := null;
  end loop;
end $$;

create or replace function public.settle_rule_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_run public.rule_runs;
  v_rule public.rules;
  v_kind app.rule_kinds;
  v_status text := case when p_move ->> 'next' is null then 'completed' else 'active' end;
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
  v_is_here boolean;
begin
  select * into v_run from public.rule_runs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into strict v_rule from public.rules where id = v_run.rule_id;
  select * into strict v_kind from app.rule_kinds where app = v_rule.app;
  if not exists (
    select from public.workspace_members where workspace_id = v_run.workspace_id and user_id = v_run.author_id and role <> 'guest')
  then
    update public.rules set is_active = false,
      problem = 'Whoever wrote this rule has left. Look at it and switch it on: it then acts in your name.' where id = v_rule.id;
    perform app.tell_of_rule(v_rule.id);
    return;
  end if;

  if v_error is null and p_act ? 'action' then
    begin
      perform app.follow_rule(v_run.chain_id, v_run.round, v_rule.name);
      perform app.act_as(v_run.author_id);
      execute format('select exists (select from %s where id = $1)', v_kind.record_table) into v_is_here using v_run.record_id;
      if v_is_here then
        execute format('select %s($1, $2, $3, $4)', v_kind.act)
        using v_run.record_id, p_act ->> 'action', coalesce(p_act -> 'settings', '{}'), v_run.details;
      else
        -- Deleted meanwhile, or never for this author's eyes.
        v_status := 'ended';
      end if;
    exception
      when sqlstate 'PT429' then
        -- Too many letters for now: this step is done later.
        p_move := jsonb_build_object('next', p_act ->> 'id', 'state', 'paused');
        v_status := 'active';
        v_due := now() + interval '1 hour';
      when others then v_error := sqlerrm;
    end;
    perform app.act_as(null);
    perform app.follow_rule();
  end if;
  if v_error is not null and p_move ->> 'state' <> 'retrying' then v_status := 'failed'; end if;

  update public.rule_runs set step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end,
    tries = case p_move ->> 'state' when 'retrying' then tries + 1 else 0 end, due_at = v_due, error = v_error, status = v_status
  where id = v_run.id and status = 'active';
  update public.rules set run_count = run_count + (v_run.step is null)::int, last_run_at = now(),
    problem = case when v_status = 'failed' then v_error when v_status = 'completed' then null else problem end
  where id = v_rule.id and v_status <> 'ended';
  if v_status = 'active' and v_due > now() then
    perform public.schedule_work('rule', jsonb_build_object('run_id', v_run.id, 'lane', v_run.record_id), v_due);
  elsif v_status = 'failed' and v_rule.problem is distinct from v_error then
    perform app.tell_of_rule(v_rule.id);
  end if;
  delete from public.rule_runs where rule_id = v_rule.id and created_at < now() - interval '90 days' and status <> 'active';
end $$;

select app.offer('public.settle_rule_run(uuid,text,jsonb,jsonb)', 'service_role');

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

  -- Reopened, or lost after all: nobody is thanked for an order that was taken back.
  if new.outcome <> v_was then
    update public.dealwright_runs set status = 'ended' where deal_id = new.id and status = 'active' and outcome = v_was and outcome <> 'open';
  end if;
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

create or replace function app.dealwright_start_run(
  p_deal public.dealwright_deals, p_kind text, p_rule_id text, p_name text, p_flow jsonb, p_author_id uuid
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_round constant int := app.rule_round();
begin
  if v_round is null then return null; end if;
  insert into public.dealwright_runs (workspace_id, deal_id, kind, rule_id, name, flow, author_id, round, chain_id, outcome)
  values (p_deal.workspace_id, p_deal.id, p_kind, p_rule_id, coalesce(p_name, ''), p_flow, p_author_id, v_round, app.rule_chain(), p_deal.outcome)
  on conflict (chain_id, rule_id, deal_id) do nothing returning id into v_id;
  if v_id is not null then perform app.dealwright_wake_run(v_id, p_deal.id, now()); end if;
  return v_id;
end $$;

create or replace function app.dealwright_end_rules() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.dealwright_runs set status = 'ended'
  where workspace_id = old.workspace_id and kind = 'rule' and status = 'active' and rule_id in (
    select r ->> 'id' from jsonb_array_elements(app.list(old.value)) r
    except select r ->> 'id' from jsonb_array_elements(case when tg_op = 'UPDATE' then app.list(new.value) else '[]' end) r
    where r -> 'enabled' = 'true');
  return null;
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
  perform app.follow_rule(v_run.chain_id, v_run.round, v_run.name);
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
        perform app.dealwright_notify(app.first_here(v_deal.workspace_id, v_deal.owner_id, v_run.author_id), v_deal.workspace_id, 'rule', v_value, v_deal.title, v_deal.id);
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
  perform app.follow_rule();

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
    perform app.dealwright_notify(app.first_here(v_deal.workspace_id, v_run.author_id, v_deal.owner_id), v_deal.workspace_id, 'failed',
      format('“%s” stopped', v_run.name), v_error, v_deal.id);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');

create or replace function app.workstep_start_rule(p_rule public.workstep_automations, p_task public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_round constant int := app.rule_round();
begin
  if v_round is null or app.workstep_is_quiet() then return; end if;
  insert into public.workstep_automation_logs (workspace_id, project_id, automation_id, task_id, task_title, round, chain_id)
  values (p_rule.workspace_id, p_rule.project_id, p_rule.id, p_task.id, p_task.title, v_round, app.rule_chain())
  on conflict (chain_id, automation_id, task_id) do nothing returning id into v_id;
  if v_id is not null then
    perform public.schedule_work('workstep-rule', jsonb_build_object('run_id', v_id, 'lane', p_task.id), now(), null);
  end if;
end $$;

create or replace function public.workstep_settle_rule(p_run_id uuid, p_stood_at text, p_acts boolean, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.workstep_automation_logs;
  v_rule public.workstep_automations;
  v_task public.workstep_tasks;
  v_config jsonb;
  v_error text := p_move ->> 'error';
  v_responsible uuid;
begin
  select * into v_run from public.workstep_automation_logs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_rule from public.workstep_automations where id = v_run.automation_id;
  v_config := v_rule.action_config;
  select * into v_task from public.workstep_tasks where id = v_run.task_id and deleted_at is null;
  perform app.follow_rule(v_run.chain_id, v_run.round, v_rule.name);
  if p_acts then
    begin
      if v_task.id is null then raise exception 'The task is no longer there.'; end if;
      case v_rule.action_type
        when 'set_status' then
          update public.workstep_tasks set status = coalesce(v_config ->> 'status', status) where id = v_task.id;
        when 'set_priority' then
          update public.workstep_tasks set priority = coalesce(v_config ->> 'priority', priority) where id = v_task.id;
        when 'set_assignee' then
          if nullif(v_config ->> 'assignee_id', '') is null then raise exception 'The rule doesn’t say who gets the task.'; end if;
          update public.workstep_tasks set assignee_id = (v_config ->> 'assignee_id')::uuid where id = v_task.id;
        when 'move_to_section' then
          if not exists (select from public.workstep_sections where id::text = v_config ->> 'section_id' and project_id = v_task.project_id) then
            raise exception 'The rule’s section is no longer there.';
          end if;
          update public.workstep_tasks set section_id = (v_config ->> 'section_id')::uuid, position = coalesce((
            select max(position) + 1000 from public.workstep_tasks
            where coalesce(parent_task_id, section_id, project_id)::text = v_config ->> 'section_id'), 1000)
          where id = v_task.id and section_id::text is distinct from v_config ->> 'section_id';
        when 'add_label' then
          insert into public.workstep_task_labels (task_id, label_id, workspace_id)
          select v_task.id, id, workspace_id from public.workstep_labels where id::text = v_config ->> 'label_id' and workspace_id = v_task.workspace_id
          on conflict do nothing;
        when 'add_comment' then
          insert into public.workstep_comments (workspace_id, task_id, user_id, rule_name, content)
          values (v_task.workspace_id, v_task.id, null, v_rule.name, v_config ->> 'content');
        when 'mark_complete' then
          if v_config ->> 'target' = 'parent' then
            update public.workstep_tasks t set status = 'done' where id = v_task.parent_task_id and not is_completed and not exists (
              select from public.workstep_tasks s where s.parent_task_id = t.id and not s.is_completed and s.deleted_at is null);
          else
            update public.workstep_tasks set status = 'done' where id = v_task.id and not is_completed;
          end if;
        when 'set_due_date' then
          update public.workstep_tasks set due_date = app.workstep_today(workspace_id) + coalesce(app.workstep_days(v_config ->> 'days'), 0)
          where id = v_task.id;
      end case;
    exception when others then
      v_error := sqlerrm;
    end;
  end if;
  perform app.follow_rule();

  update public.workstep_automation_logs set
    step = p_move ->> 'next', message = v_error, executed_at = now(), due_at = coalesce((p_move ->> 'due_at')::timestamptz, now()),
    status = case when v_error is not null then 'failed' when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id;
  v_responsible := app.first_here(v_rule.workspace_id, v_rule.created_by);
  if v_error is not null and not exists (
    select from public.workstep_notifications where user_id = v_responsible and type = 'failed' and not is_read and title = format('“%s” failed', v_rule.name))
  then
    perform app.workstep_notify(v_responsible, v_rule.workspace_id, 'failed', format('“%s” failed', v_rule.name), v_error, v_rule.project_id, null, v_task.id);
  end if;
end $$;

select app.offer('public.workstep_settle_rule(uuid,text,boolean,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger end_rules after delete or update of value on public.dealwright_settings for each row
  when (old.key = 'automations') execute function app.dealwright_end_rules();
create trigger end_runs after update of is_active on public.dealwright_stage_triggers for each row
  when (old.is_active and not new.is_active) execute function app.end_rule_runs('public.dealwright_runs');
create trigger end_all_runs before delete on public.dealwright_stage_triggers for each row
  execute function app.end_rule_runs('public.dealwright_runs');
create trigger end_runs after update of is_enabled on public.assistra_automation_rules for each row
  when (old.is_enabled and not new.is_enabled) execute function app.end_rule_runs('public.assistra_runs');
create trigger end_all_runs before delete on public.assistra_automation_rules for each row
  execute function app.end_rule_runs('public.assistra_runs');
create trigger end_runs after update of is_active on public.workstep_automations for each row
  when (old.is_active and not new.is_active) execute function app.end_rule_runs('public.workstep_automation_logs', 'automation_id');
