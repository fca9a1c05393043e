-- Whether a value is the one that a rule asks for, or one of several. A rule that asks for none takes any; "null"
-- asks that there was nothing.
create or replace function app.workstep_fits(p_config jsonb, p_key text, p_value text) returns boolean
language sql immutable set search_path = '' as $$
  select case jsonb_typeof(p_config -> p_key) when 'null' then p_value is null when 'array' then p_config -> p_key ? coalesce(p_value, '')
    else coalesce(nullif(p_config ->> p_key, '') = p_value, nullif(p_config ->> p_key, '') is null) end
$$;

create or replace function app.workstep_start_rules(p_task public.workstep_tasks, p_trigger text, p_from text default null, p_to text default null)
returns void language sql security definer set search_path = '' as $$
  select app.workstep_start_rule(a, p_task)
  from public.workstep_automations a join public.workstep_projects p on p.id = a.project_id and p.status = 'active'
  where a.project_id = p_task.project_id and a.trigger_type = p_trigger and a.is_active
    and case p_trigger
      when 'task_completed' then a.trigger_config -> 'subtask_only' is distinct from 'true' or p_task.parent_task_id is not null
      when 'task_moved_to_section' then app.workstep_fits(a.trigger_config, 'section_id', p_to)
      when 'task_created' then true
      when 'comment_added' then true
      else app.workstep_fits(a.trigger_config, 'from', p_from) and app.workstep_fits(a.trigger_config, 'to', p_to) end
$$;

create or replace function app.workstep_start_rule(p_rule public.workstep_automations, p_task public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_round constant int := app.rule_round();
begin
  if v_round is null or app.is_quiet() then return; end if;
  insert into public.workstep_automation_logs (workspace_id, project_id, automation_id, task_id, task_title, round, chain_id)
  values (p_rule.workspace_id, p_rule.project_id, p_rule.id, p_task.id, p_task.title, v_round, app.rule_chain())
  on conflict (chain_id, automation_id, task_id) do nothing returning id into v_id;
  if v_id is not null then
    perform public.schedule_work('workstep-rule', jsonb_build_object('run_id', v_id, 'lane', p_task.id), now(), null);
  end if;
end $$;

-- Does what a rule says, and writes down what became of it, together.
create or replace function public.workstep_settle_rule(p_run_id uuid, p_stood_at text, p_acts boolean, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.workstep_automation_logs;
  v_rule public.workstep_automations;
  v_task public.workstep_tasks;
  v_config jsonb;
  v_error text := p_move ->> 'error';
  v_responsible uuid;
  v_failed jsonb;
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
  v_failed := jsonb_build_object('notice', format('“%s” failed', v_rule.name), 'message', v_error, 'severity', 'warning');
  if v_error is not null and not exists (
    select from public.notices where user_id = v_responsible and event = 'failed' and not is_read and title = v_failed ->> 'notice')
  then
    if v_task.id is null then perform app.notify(v_rule, 'failed', array[v_responsible], v_failed);
    else perform app.notify(v_task, 'failed', array[v_responsible], v_failed); end if;
  end if;
end $$;
select app.offer('public.workstep_settle_rule(uuid,text,boolean,jsonb)', 'service_role');

create or replace function app.workstep_fail_rule(p_run_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  select public.workstep_settle_rule(id, coalesce(step, ''), false, jsonb_build_object('state', 'failed', 'error', p_reason))
  from public.workstep_automation_logs where id = p_run_id
$$;
