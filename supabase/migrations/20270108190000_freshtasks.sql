-- The hours that a subtask takes from its task: those of one that is done, or due on a day of its own.
drop index public.workstep_tasks_parts;
create index workstep_tasks_parts on public.workstep_tasks (workspace_id, parent_task_id) include (estimated_hours)
  where parent_task_id is not null and estimated_hours > 0 and deleted_at is null and (is_completed or due_date is not null);

-- Notices tell what tasks are called and what comments say. Whoever has left reads them no more.
create policy in_own_workspaces on public.workstep_notifications as restrictive to authenticated
  using (workspace_id = any ((select app.my_workspaces())::uuid[]));
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.workstep_workload(p_workspace_id uuid, p_project_id uuid, p_start date, p_today date)
returns table (user_id uuid, day date, tasks int, hours numeric, late int, urgent int) language sql stable set search_path = '' as $$
  with task as not materialized (
    -- An index has all of this, so that no task itself is read.
    select id, project_id, assignee_id, due_date, priority, coalesce(estimated_hours, 0) as hours from public.workstep_tasks
    where workspace_id = p_workspace_id and not is_completed and deleted_at is null and due_date <= p_start + 6
      and due_date >= case when p_today between p_start and p_start + 6 then '-infinity' else p_start end
  ), due as (
    select project_id, assignee_id, due_date, priority, 1 as n, hours from task
    union all
    select project_id, assignee_id, due_date, priority, 0, -least(t.hours, s.hours) from task t join (
      select parent_task_id as id, sum(estimated_hours) as hours from public.workstep_tasks
      where workspace_id = p_workspace_id and parent_task_id is not null and estimated_hours > 0 and deleted_at is null
        and (is_completed or due_date is not null)
      group by parent_task_id) s using (id)
  )
  select assignee_id, case when due_date < p_today and p_today between p_start and p_start + 6 then p_today else due_date end,
    sum(n)::int, sum(hours), coalesce(sum(n) filter (where due_date < p_today), 0)::int,
    coalesce(sum(n) filter (where priority in ('urgent', 'high')), 0)::int
  from due
  where (p_project_id is null or project_id = p_project_id) and project_id = any (
    array(select id from public.workstep_projects where workspace_id = p_workspace_id and status = 'active'))
  group by 1, 2 order by 1, 2
$$;

select app.offer('public.workstep_workload(uuid,uuid,date,date)', 'authenticated');

create or replace function app.workstep_complete_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_new constant boolean := tg_op = 'INSERT';
  v_was_done constant boolean := not v_is_new and old.is_completed;
  v_section text;
begin
  if v_is_new then
    select workspace_id into new.workspace_id from public.workstep_projects where id = new.project_id;
    if new.workspace_id is null then raise exception 'This project is no longer there.' using errcode = 'PT404'; end if;
    new.actual_hours := null;
  elsif new.project_id <> old.project_id or new.id <> old.id then
    raise exception 'This task stays in its project.' using errcode = '42501';
  elsif pg_trigger_depth() = 1 then
    new.label_ids := old.label_ids;
    new.actual_hours := old.actual_hours;
  end if;
  if v_is_new and new.label_ids <> '{}' then
    new.label_ids := array(
      select id from public.workstep_labels where id = any (new.label_ids) and workspace_id = new.workspace_id order by id);
  end if;
  -- As it is searched for. A longer one fits into no index.
  new.title_key := left(lower(new.title), 600);
  -- Beyond this, numbers soon have no room below them. Those that stand at the end are parted by the next move.
  new.position := greatest(least(new.position, 1e14), -1e14);
  if new.parent_task_id is not null and (v_is_new or new.parent_task_id is distinct from old.parent_task_id) then
    -- Locked, or two that are put below each other at the same moment would both vanish from every view.
    perform from public.workstep_tasks
    where id = new.parent_task_id and project_id = new.project_id and parent_task_id is null and id <> new.id for share;
    if not found then raise exception 'A subtask belongs to a task of the same project.' using errcode = 'PT422'; end if;
    if not v_is_new and exists (select from public.workstep_tasks where parent_task_id = new.id and deleted_at is null) then
      raise exception 'This task has subtasks of its own, so it can’t become one.' using errcode = 'PT422';
    end if;
  end if;
  if new.assignee_id is not null and (v_is_new or new.assignee_id is distinct from old.assignee_id) and not exists (
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.assignee_id and role <> 'guest')
  then
    if not v_is_new then raise exception 'This person isn’t in the workspace.' using errcode = 'PT422'; end if;
    -- Whoever has left gets no copy and no next one of their tasks, but these are made.
    new.assignee_id := null;
  end if;
  -- What was ended meanwhile lets go of the task.
  if new.sprint_id is not null and (v_is_new or new.sprint_id is distinct from old.sprint_id) then
    new.sprint_id := (select id from public.workstep_sprints where id = new.sprint_id and project_id = new.project_id);
  end if;
  if new.milestone_id is not null and (v_is_new or new.milestone_id is distinct from old.milestone_id) then
    new.milestone_id := (select id from public.workstep_milestones where id = new.milestone_id and project_id = new.project_id);
  end if;

  if v_is_new then
    if new.is_completed then new.status := 'done'; end if;
    if new.status = 'todo' and new.section_id is not null and new.parent_task_id is null then
      select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
      new.status := coalesce(v_section, new.status);
    end if;
  elsif new.status <> old.status then
    null;
  elsif new.is_completed <> old.is_completed then
    new.status := case when new.is_completed then 'done' when old.status = 'done' then 'todo' else old.status end;
  elsif new.section_id is distinct from old.section_id and new.parent_task_id is null then
    select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
    new.status := coalesce(v_section, new.status);
  end if;
  new.is_completed := new.status = 'done';
  new.completed_at := case when not new.is_completed then null when v_was_done then old.completed_at else now() end;

  if new.recurrence_rule is null or jsonb_typeof(new.recurrence_rule) = 'null' then
    new.recurrence_rule := null;
    new.is_recurring := false;
  elsif not new.is_recurring then
    new.recurrence_rule := null;
  end if;
  -- The rule moves along to the next task. So reopening this one doubles nothing.
  if new.is_completed and not v_was_done and new.is_recurring and not v_is_new and new.deleted_at is null then
    if app.workstep_repeat(new, old) then
      new.is_recurring := false;
      new.recurrence_rule := null;
    end if;
  end if;
  return new;
end $$;

create or replace function app.workstep_notify(
  p_user_id uuid, p_workspace_id uuid, p_type text, p_title text, p_message text, p_project_id uuid, p_author uuid, p_task_id uuid
) returns void language sql security definer set search_path = '' as $$
  insert into public.workstep_notifications (user_id, workspace_id, type, title, message, project_id, task_id)
  select m.user_id, m.workspace_id, p_type, p_title, coalesce(p_message, ''),
    coalesce(p_project_id, (select project_id from public.workstep_tasks where id = p_task_id)), p_task_id
  from public.workspace_members m
  where m.user_id = p_user_id and m.workspace_id = p_workspace_id and m.role <> 'guest' and m.user_id is distinct from p_author
$$;

create or replace function public.workstep_change_tasks(
  p_project_id uuid, p_change_id uuid, p_change jsonb, p_author uuid, p_writer text default ''
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_changed jsonb := coalesce(p_change -> 'changed', '{}');
  v_before jsonb := coalesce(p_change -> 'before', '{}');
  v_places constant jsonb := coalesce(p_change #> '{along,places}', '{}');
  v_task public.workstep_tasks;
  v_list uuid;
  v record;
begin
  if v_outcome is not null then return v_outcome; end if;
  -- Or whoever was removed would be told that a colleague deleted what they wrote in.
  if not exists (select from public.workstep_projects where id = p_project_id) then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  end if;
  if p_change #> '{along,is_import}' = 'true' and v_changed = '{}' then perform set_config('app.is_quiet', 'on', true); end if;
  perform set_config('app.today', coalesce(p_change #>> '{along,today}', ''), true);
  -- In one order for everyone, or two people would wait for each other.
  perform from public.workstep_tasks
  where project_id = p_project_id and id = any (array(select key::uuid from jsonb_object_keys(v_changed) key)) order by id for update;

  for v in
    select c.key::uuid as id, c.value as fields, n from jsonb_each(v_changed) c
    left join lateral (select (v_places #>> array[c.key, 'n'])::int as n) p on true
    where c.value ? 'position' order by n nulls first, c.key
  loop
    select * into v_task from public.workstep_tasks where id = v.id and project_id = p_project_id;
    continue when v_task.id is null;
    v_list := coalesce(v_task.parent_task_id,
      case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else v_task.section_id end, p_project_id);
    update public.workstep_tasks set
      section_id = case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else section_id end,
      position = app.workstep_room(v.id, p_project_id, v_list, (v.fields ->> 'position')::double precision,
        app.as_id(v_places #>> array[v.id::text, 'above']), app.as_id(v_places #>> array[v.id::text, 'below']))
    where id = v.id;
    v_changed := jsonb_set(v_changed, array[v.id::text], v.fields - 'position' - 'section_id');
    -- Or its own move would look like somebody else's.
    if v_before ? v.id::text then
      v_before := jsonb_set(v_before, array[v.id::text], (v_before -> v.id::text) - 'position' - 'section_id');
    end if;
  end loop;

  for v in
    select c.key::uuid as id, f.key as field, f.value from jsonb_each(v_changed) c, jsonb_each(c.value) f
    where f.key like 'label.%' or f.key like 'field.%'
  loop
    continue when not exists (select from public.workstep_tasks where id = v.id and project_id = p_project_id);
    if v.field like 'field.%' then
      update public.workstep_tasks set field_values = jsonb_strip_nulls(field_values || jsonb_build_object(substr(v.field, 7), v.value)) where id = v.id;
    elsif v.value = 'true' then
      insert into public.workstep_task_labels (task_id, label_id, workspace_id)
      select t.id, l.id, l.workspace_id from public.workstep_tasks t join public.workstep_labels l using (workspace_id)
      where t.id = v.id and l.id::text = substr(v.field, 7)
      on conflict do nothing;
    else
      delete from public.workstep_task_labels where task_id = v.id and label_id::text = substr(v.field, 7);
    end if;
  end loop;

  v_outcome := public.change_kept_rows('workstep_tasks', p_project_id, null, p_change || jsonb_build_object('changed', v_changed, 'before', v_before), p_author, p_writer);
  perform set_config('app.is_quiet', '', true);
  perform set_config('app.today', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.workstep_change_tasks(uuid,uuid,jsonb,uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
