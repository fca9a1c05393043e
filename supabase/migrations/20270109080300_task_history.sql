-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.workstep_is_quiet();

drop function app.workstep_name_of(uuid);

drop function app.workstep_log(uuid,uuid,uuid,text,text,text,text,text);

drop function app.workstep_notify(uuid,uuid,text,text,text,uuid,uuid,uuid);

drop function app.workstep_notify_of(uuid,uuid,uuid,text,text,text,uuid[],text[]);

create or replace function app.add_notices(p_kind app.histories, p_records jsonb[], p_event text, p_people uuid[], p_details jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_count constant int := cardinality(p_records);
  v_event constant text := replace(p_event, '_', ' ');
  v_doer constant uuid := case when coalesce(current_setting('app.actor', true), '') = '' then auth.uid() end;
begin
  if coalesce(array_remove(array_remove(p_people, null), v_doer), '{}') = '{}' then return; end if;
  insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
  select user_id, workspace_id, split_part(p_kind.app, '/', 1), p_event,
    left(case v_count
      when 1 then coalesce(p_details ->> 'notice', upper(left(p_kind.called, 1)) || substr(p_kind.called, 2) || ' ' || v_event)
      else format(coalesce(p_details ->> 'notices', '%s ' || p_kind.called || 's ' || v_event), v_count) end, 500),
    left(coalesce(p_details ->> 'message', (
      select string_agg(r ->> p_kind.title_column, ', ') from unnest(p_records[:10]) r) || case when v_count > 10 then ' …' else '' end, ''), 1000),
    coalesce(p_details ->> 'severity', 'info'),
    -- Of several records, the place before theirs.
    nullif(coalesce(p_details ->> 'place', app.fill_place(
      case v_count when 1 then p_kind.place else regexp_replace(p_kind.place, '(^|[/?])[^/?]*\{id\}.*', '') end, p_records[1])), ''),
    p_kind.record_table, array(select (r ->> 'id')::uuid from unnest(p_records[:10]) r)
  from public.workspace_members
  where workspace_id = (p_records[1] ->> 'workspace_id')::uuid and user_id = any (p_people) and user_id is distinct from v_doer and role <> 'guest';
  delete from public.notices where id in (
    select id from public.notices where created_at < now() - interval '90 days' limit 100 for update skip locked);
end $$;

create or replace function public.workstep_start_timer(p_task_id uuid) returns public.workstep_timers
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_timer public.workstep_timers;
begin
  select * into v_task from public.workstep_tasks where id = p_task_id and deleted_at is null;
  perform app.workstep_require(v_task.workspace_id, 'editor');
  insert into public.workstep_timers (user_id, workspace_id, task_id, started_at)
  values (auth.uid(), v_task.workspace_id, p_task_id, clock_timestamp()) on conflict do nothing returning * into v_timer;
  if v_timer.user_id is null then raise exception 'Stop the current timer first' using errcode = 'PT409'; end if;
  perform app.happened(v_task, 'timer_started');
  return v_timer;
end $$;

select app.offer('public.workstep_start_timer(uuid)', 'authenticated');

create or replace function app.workstep_follow_section() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    -- Its tasks stay, without a section.
    update public.workstep_tasks set section_id = null where section_id = old.id and project_id = old.project_id;
  elsif not app.is_quiet() then
    perform app.happened(new, 'section_created');
  end if;
  return null;
end $$;

create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := app.workstep_today(p_workspace_id);
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  perform app.workstep_end_timer(r.user_id, r.workspace_id)
  from public.workstep_timers r join public.workstep_tasks t on t.id = r.task_id
  where t.workspace_id = p_workspace_id and t.deleted_at < now() - interval '1 day';
  delete from public.workstep_tasks where workspace_id = p_workspace_id and deleted_at < now() - interval '1 day';

  perform app.notify(tasks, 'due', array[assignee_id], jsonb_build_object(
    'notice', case today when 0 then '1 task is overdue' else '1 task is due today' end,
    'notices', case when today = 0 then late || ' tasks are overdue' when today = 1 then '1 task is due today' else today || ' tasks are due today' end,
    'place', case when today + late > 1 then 'my-tasks' end))
  from (
    select t.assignee_id, count(*) filter (where t.due_date = v_today) as today, count(*) filter (where t.due_date < v_today) as late,
      array_agg(t order by t.due_date desc, t.id) as tasks
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
    where t.workspace_id = p_workspace_id and not t.is_completed and t.deleted_at is null and t.due_date <= v_today and t.assignee_id is not null
    group by t.assignee_id
  ) due;

  perform app.workstep_start_rule(a, t)
  from public.workstep_automations a join public.workstep_projects p on p.id = a.project_id and p.status = 'active'
  join public.workstep_tasks t on t.project_id = a.project_id and not t.is_completed and t.deleted_at is null
    and t.due_date = v_today + coalesce(app.workstep_days(a.trigger_config ->> 'days_before'), 1)
  where a.workspace_id = p_workspace_id and a.trigger_type = 'due_date_approaching' and a.is_active;
end $$;

select app.offer('public.workstep_morning(uuid)', 'service_role');

create or replace function app.workstep_start_rule(p_rule public.workstep_automations, p_task public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  -- Rules that set each other off come to rest.
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
begin
  if v_round > 5 or app.is_quiet() then return; end if;
  -- Ten that each set off all the others would otherwise become a million within these rounds.
  if v_round > 0 and exists (
    select from public.workstep_automation_logs
    where task_id = p_task.id and automation_id = p_rule.id and round = v_round and status = 'active') then return; end if;
  insert into public.workstep_automation_logs (workspace_id, project_id, automation_id, task_id, task_title, round)
  values (p_rule.workspace_id, p_rule.project_id, p_rule.id, p_task.id, p_task.title, v_round) returning id into v_id;
  perform public.schedule_work('workstep-rule', jsonb_build_object('run_id', v_id, 'lane', p_task.id), now(), null);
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
  v_failed jsonb;
begin
  select * into v_run from public.workstep_automation_logs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_rule from public.workstep_automations where id = v_run.automation_id;
  v_config := v_rule.action_config;
  select * into v_task from public.workstep_tasks where id = v_run.task_id and deleted_at is null;
  perform set_config('app.round', v_run.round::text, true);
  -- A rule may be called like a colleague.
  perform set_config('app.actor', format('Rule “%s”', v_rule.name), true);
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
  perform set_config('app.round', '', true);
  perform set_config('app.actor', '', true);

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

create or replace function app.workstep_follow_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_named constant uuid[] := app.people_named(new.workspace_id, new.content);
begin
  select * into v_task from public.workstep_tasks where id = new.task_id;
  perform app.happened(v_task, 'comment_added', '{}', jsonb_build_object('message', left(new.content, 500)));
  perform app.notify(v_task, 'mention', v_named, jsonb_build_object('notice', 'You were mentioned', 'message', left(new.content, 200)));
  perform app.notify(v_task, 'comment', array(
      select user_id from public.workstep_task_watchers where task_id = new.task_id union select v_task.assignee_id except select unnest(v_named)),
    jsonb_build_object('notice', 'New comment: ' || left(v_task.title, 200), 'message', left(new.content, 200)));
  perform app.workstep_tell(v_task, 'comment.added', jsonb_build_object('comment', jsonb_build_object('id', new.id, 'content', new.content)));
  perform app.workstep_start_rules(v_task, 'comment_added');
  return null;
end $$;

create or replace function app.workstep_follow_new_task() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.label_ids <> '{}' then
    insert into public.workstep_task_labels (task_id, label_id, workspace_id)
    select new.id, id, new.workspace_id from public.workstep_labels where id = any (new.label_ids) and workspace_id = new.workspace_id
    on conflict do nothing;
  end if;
  if app.is_quiet() then return null; end if;
  if new.parent_task_id is null then
    perform app.happened(new, 'task_created');
  end if;
  perform app.workstep_tell(new, 'task.created');
  perform app.workstep_start_rules(new, 'task_created');
  return null;
end $$;

create or replace function app.workstep_follow_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed text[];
  v_field text;
  v_is_done constant boolean := new.is_completed and not old.is_completed;
  -- Whether somebody goes on writing in the description, which is saved at each pause.
  v_goes_on boolean;
begin
  if (new.deleted_at is null) <> (old.deleted_at is null) then
    update public.workstep_tasks set deleted_at = new.deleted_at
    where parent_task_id = new.id and deleted_at is not distinct from old.deleted_at;
    if new.deleted_at is not null and new.parent_task_id is null then
      perform app.happened(new, 'task_deleted');
    end if;
    if new.deleted_at is not null then perform app.workstep_tell(new, 'task.deleted'); end if;
    return null;
  end if;

  v_changed := array(
    select f from unnest('{title,status,priority,assignee_id,section_id,due_date,start_date,estimated_hours,is_completed,description}'::text[]) f
    where v_old -> f is distinct from v_new -> f);
  if v_changed = '{}' then return null; end if;
  v_goes_on := 'description' = any (v_changed) and exists (
    select from public.history where record_id = new.id and details #> '{changes,description}' is not null
      and actor_id = auth.uid() and created_at > now() - interval '10 minutes');
  foreach v_field in array v_changed loop
    continue when v_field = 'is_completed' or v_field = 'description' and v_goes_on;
    perform app.happened(new,
      case when v_field = 'status' and v_is_done then 'task_completed' when v_field = 'assignee_id' then 'assignee_changed'
        when v_field in ('status', 'priority') then v_field || '_changed' else 'task_updated' end,
      '{}', case v_field when 'description' then '{"changes": {"description": {}}}'
        when 'section_id' then jsonb_build_object('changes', jsonb_build_object('section_id', jsonb_build_object(
          'from', (select name from public.workstep_sections where id = old.section_id),
          'to', (select name from public.workstep_sections where id = new.section_id))))
        else app.changes(old, new, v_field) end);
  end loop;
  if app.is_quiet() then return null; end if;

  perform app.workstep_tell(new, 'task.updated', jsonb_build_object('changed', to_jsonb(v_changed)));
  if v_is_done then perform app.workstep_tell(new, 'task.completed'); end if;
  if new.status <> old.status then
    perform app.workstep_tell(new, 'status.changed', jsonb_build_object('from', old.status));
    perform app.workstep_start_rules(new, 'status_changed', old.status, new.status);
  end if;
  if v_is_done then perform app.workstep_start_rules(new, 'task_completed'); end if;
  if new.priority <> old.priority then perform app.workstep_start_rules(new, 'priority_changed', old.priority, new.priority); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.workstep_start_rules(new, 'assignee_changed', old.assignee_id::text, new.assignee_id::text);
  end if;
  if new.section_id is distinct from old.section_id and new.section_id is not null then
    perform app.workstep_start_rules(new, 'task_moved_to_section', old.section_id::text, new.section_id::text);
  end if;
  return null;
end $$;

create or replace function app.workstep_tell_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_yours constant jsonb := '{"notice": "A task is yours now", "notices": "%s tasks are yours now"}';
begin
  if app.is_quiet() then return null; end if;
  if tg_op = 'INSERT' then
    perform app.notify(array_agg(c::public.workstep_tasks order by position, id), 'assigned', array[assignee_id], v_yours)
    from changed c where assignee_id is not null group by assignee_id, workspace_id, project_id;
    return null;
  end if;
  -- Never joined with what was there before: a plan that was made for one task would take long for a thousand.
  perform app.notify(array_agg(c::public.workstep_tasks order by position, id), 'assigned', array[assignee_id], v_yours)
  from changed c
  where deleted_at is null and assignee_id is not null
    and (id, assignee_id) not in (select id, assignee_id from former where assignee_id is not null)
  group by assignee_id, workspace_id, project_id;
  perform app.notify(array_agg(task order by c.position, c.id), 'watched', array[w.user_id],
    jsonb_build_object('notice', 'A task that you watch ' || one, 'notices', '%s tasks that you watch ' || many))
  from (
    select c::public.workstep_tasks as task, id, position, workspace_id, project_id, status = 'done' as is_done,
      (id, status) not in (select id, status from former) as is_moved
    from changed c
    where deleted_at is null and id in (select id from former where deleted_at is null)
      and (id, status, coalesce(due_date, 'infinity')) not in (select id, status, coalesce(due_date, 'infinity') from former)
  ) c
  join public.workstep_task_watchers w on w.task_id = c.id
  cross join lateral (
    select case when not is_moved then 'has another due date' when is_done then 'is done' else 'moved on' end as one,
      case when not is_moved then 'have another due date' when is_done then 'are done' else 'moved on' end as many) said
  group by w.user_id, c.workspace_id, project_id, one, many;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.keep_history('public.workstep_tasks', 'workstep', 'task', 'title', 'project/{project_id}?task={id}', 'project_id', p_remains => 'viewer'),
  app.keep_history('public.workstep_sections', 'workstep', 'section', 'name', 'project/{project_id}', 'project_id', p_remains => 'viewer'),
  app.keep_history('public.workstep_automations', 'workstep', 'rule', 'name', 'project/{project_id}/automations', 'project_id');

-- What was noted and told until now. Of tasks that are gone, and of sections, nobody knows the ids any more.
insert into public.history
  (workspace_id, app, scope_id, record_table, record_id, record_title, event, actor_id, actor_name, details, is_gone, created_at)
select workspace_id, 'workstep', project_id, case action when 'section_created' then 'workstep_sections' else 'workstep_tasks' end,
  coalesce(task_id, gen_random_uuid()), case action when 'section_created' then new_value else metadata ->> 'task_title' end, action,
  user_id, metadata ->> 'user_name', case
    when action = 'comment_added' then jsonb_build_object('message', new_value)
    when action = 'task_completed' then jsonb_build_object('changes', jsonb_build_object('status', jsonb_build_object('from', (
      -- Noted in the same moment.
      select min(old_value) from public.workstep_task_history h where h.task_id = a.task_id and h.changed_at = a.created_at and field = 'status'),
      'to', 'done')))
    when field_changed = 'description' then '{"changes": {"description": {}}}'
    when field_changed is not null then jsonb_build_object('changes', jsonb_build_object(
      case field_changed when 'assignee' then 'assignee_id' else field_changed end, jsonb_build_object('from', old_value, 'to', new_value)))
    else '{}' end,
  task_id is null, created_at
from public.workstep_activity_log a order by created_at, id;
drop table public.workstep_activity_log, public.workstep_task_history;

insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids, is_read, created_at)
select user_id, workspace_id, 'workstep', type, title, message, case type when 'failed' then 'warning' else 'info' end,
  case when project_id is null then 'my-tasks' else 'project/' || project_id || case when task_id is not null then '?task=' || task_id
    when type = 'failed' then '/automations' else '' end end,
  'workstep_tasks', array_remove(array[task_id], null), is_read, created_at
from public.workstep_notifications where not is_dismissed;
drop table public.workstep_notifications;
