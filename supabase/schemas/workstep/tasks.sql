-- What follows from a task's status, its section and its rule, whoever wrote them.
create or replace function app.workstep_complete_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_new constant boolean := tg_op = 'INSERT';
  v_was_done constant boolean := not v_is_new and old.is_completed;
  -- Ticked again at once, or by an undo, it was never open.
  v_is_taken_back boolean;
  v_section text;
  v_next uuid;
begin
  if v_is_new then
    new.returns_to := '{}';
    select workspace_id into new.workspace_id from public.workstep_projects where id = new.project_id;
    if new.workspace_id is null then raise exception 'This project is no longer there.' using errcode = 'PT404'; end if;
    new.actual_hours := null;
  elsif new.project_id <> old.project_id or new.id <> old.id then
    raise exception 'This task stays in its project.' using errcode = '42501';
  elsif pg_trigger_depth() = 1 then
    new.label_ids := old.label_ids;
    new.actual_hours := old.actual_hours;
    new.returns_to := old.returns_to;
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
  -- What was ended or deleted meanwhile lets go of the task.
  if new.section_id is not null and (v_is_new or new.section_id is distinct from old.section_id) then
    new.section_id := (select id from public.workstep_sections where id = new.section_id and project_id = new.project_id);
  end if;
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
    new.status := case when new.is_completed then 'done'
      when old.status = 'done' then coalesce(old.returns_to ->> 'status', 'todo') else old.status end;
  elsif new.section_id is distinct from old.section_id and new.parent_task_id is null then
    select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
    new.status := coalesce(v_section, new.status);
  end if;
  new.is_completed := new.status = 'done';
  if not new.is_completed then
    if v_was_done then new.returns_to := jsonb_build_object('completed_at', old.completed_at, 'reopened_at', now()); end if;
    new.completed_at := null;
  elsif v_was_done then
    new.completed_at := old.completed_at;
  elsif v_is_new then
    -- A file knows when that was, or nobody does.
    new.completed_at := case when not app.is_quiet() or new.completed_at > now() then now() else new.completed_at end;
  else
    v_is_taken_back := old.returns_to ? 'completed_at' and (current_setting('app.is_undo', true) = 'true'
      or (old.returns_to ->> 'reopened_at')::timestamptz > now() - interval '10 minutes');
    new.completed_at := case when v_is_taken_back then (old.returns_to ->> 'completed_at')::timestamptz else now() end;
    new.returns_to := jsonb_build_object('status', old.status);
  end if;

  if new.recurrence_rule is null or jsonb_typeof(new.recurrence_rule) = 'null' then
    new.recurrence_rule := null;
    new.is_recurring := false;
  elsif not new.is_recurring then
    new.recurrence_rule := null;
  end if;
  -- The rule moves along to the next task. So reopening this one doubles nothing: the rule comes back while the next
  -- one is as it was made, which then goes (app.workstep_follow_task).
  if new.is_completed and not v_was_done and new.is_recurring and not v_is_new and new.deleted_at is null then
    v_next := app.workstep_repeat(new, old);
    if v_next is not null then
      new.returns_to := new.returns_to || jsonb_build_object('rule', new.recurrence_rule, 'next', v_next);
      new.is_recurring := false;
      new.recurrence_rule := null;
    end if;
  elsif v_was_done and not new.is_completed and not new.is_recurring and app.workstep_is_untouched((old.returns_to ->> 'next')::uuid) then
    new.is_recurring := true;
    new.recurrence_rule := old.returns_to -> 'rule';
  end if;
  return new;
end $$;

-- Tells the webhooks of the task's project, and those of all projects.
create or replace function app.workstep_tell(p_task public.workstep_tasks, p_event text, p_more jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_data constant jsonb := jsonb_build_object('task', jsonb_build_object(
    'id', p_task.id, 'project_id', p_task.project_id, 'title', p_task.title, 'status', p_task.status, 'priority', p_task.priority,
    'assignee_id', p_task.assignee_id, 'due_date', p_task.due_date, 'is_completed', p_task.is_completed)) || p_more;
  v_project uuid;
begin
  -- Most have none, and thousands of tasks may change at once.
  if not exists (select from public.workstep_webhooks where workspace_id = p_task.workspace_id and direction = 'outgoing') then return; end if;
  foreach v_project in array array[p_task.project_id, null] loop
    perform app.tell_webhooks('workstep', p_task.workspace_id, p_event, v_data,
      jsonb_build_object('workspace_id', p_task.workspace_id, 'project_id', v_project, 'direction', 'outgoing'));
  end loop;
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
  perform app.workstep_tell(new, 'task.created');
  perform app.workstep_start_rules(new, 'task_created');
  return null;
end $$;

-- Webhooks and rules, after everything but a move within the section.
create or replace function app.workstep_follow_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed text[];
  v_is_done constant boolean := new.is_completed and not old.is_completed;
begin
  if (new.deleted_at is null) <> (old.deleted_at is null) then
    update public.workstep_tasks set deleted_at = new.deleted_at
    where parent_task_id = new.id and deleted_at is not distinct from old.deleted_at;
    if new.deleted_at is not null then perform app.workstep_tell(new, 'task.deleted'); end if;
    return null;
  end if;

  -- Reopened with its rule, it needs no next one.
  if old.is_completed and not new.is_completed and new.is_recurring and not old.is_recurring then
    update public.workstep_tasks set deleted_at = now() where id = (old.returns_to ->> 'next')::uuid and deleted_at is null;
  end if;

  v_changed := array(
    select f from unnest('{title,status,priority,assignee_id,section_id,due_date,start_date,estimated_hours,is_completed,description}'::text[]) f
    where v_old -> f is distinct from v_new -> f);
  if v_changed = '{}' or app.is_quiet() then return null; end if;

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

-- Notes a change that several tasks have in common.
create or replace function app.workstep_note(p_ids uuid[], p_field text, p_was jsonb, p_now jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id constant uuid := (select workspace_id from public.workstep_tasks where id = p_ids[1]);
  v_change constant jsonb := case p_field
    when 'description' then '{}'
    when 'section_id' then jsonb_build_object('from', (select name from public.workstep_sections where id::text = p_was #>> '{}'),
      'to', (select name from public.workstep_sections where id::text = p_now #>> '{}'))
    else jsonb_build_object('from', app.told_value(p_was, v_workspace_id), 'to', app.told_value(p_now, v_workspace_id)) end;
begin
  if p_field = 'is_deleted' then
    if p_now = 'true' then
      perform app.happened(array_agg(t order by position, id), 'task_deleted') from public.workstep_tasks t where id = any (p_ids) group by workspace_id;
    end if;
    return;
  end if;
  perform app.happened(array_agg(t order by position, id),
    case when p_field = 'status' and p_now = '"done"' then 'task_completed' when p_field = 'assignee_id' then 'assignee_changed'
      when p_field in ('status', 'priority') then p_field || '_changed' else 'task_updated' end,
    '{}', jsonb_build_object('changes', jsonb_build_object(p_field, v_change)))
  from public.workstep_tasks t
  -- Whoever goes on writing in the description saves it at each pause.
  where id = any (p_ids) and not (p_field = 'description' and exists (
    select from public.history h where h.record_id = t.id and details #> '{changes,description}' is not null
      and actor_id = auth.uid() and h.created_at > now() - interval '10 minutes'))
  group by workspace_id;
end $$;

-- Notes what a statement did and tells people once what that means for them, however many tasks it touches.
create or replace function app.workstep_tell_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_yours constant jsonb := '{"notice": "A task is yours now", "notices": "%s tasks are yours now"}';
begin
  if tg_op = 'UPDATE' then
    perform app.workstep_note(ids, field, was, is_now)
    from (
      select field, was -> field as was, is_now -> field as is_now, array_agg(id) as ids
      from (
        select id, (array_agg(facts order by n))[1] as was, (array_agg(facts order by n))[2] as is_now
        from (
          select n, id, case when deleted_at is not null then jsonb_build_object('is_deleted', parent_task_id is null) else jsonb_build_object(
            'title', title, 'status', status, 'priority', priority, 'assignee_id', assignee_id, 'section_id', section_id, 'due_date', due_date,
            'start_date', start_date, 'estimated_hours', estimated_hours, 'description', md5(description)) end as facts
          from (select 1 as n, * from former union all select 2, * from changed) both_times
        ) r group by id
      ) task cross join jsonb_object_keys(is_now) field
      where not was ? 'is_deleted' and was -> field is distinct from is_now -> field
      group by 1, 2, 3
    ) told;
  end if;
  if app.is_quiet() then return null; end if;
  if tg_op = 'INSERT' then
    perform app.happened(array_agg(c::public.workstep_tasks order by position, id), 'task_created')
    from changed c where parent_task_id is null group by workspace_id;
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

create or replace function app.workstep_copy_labels() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_task_id constant uuid := coalesce(new.task_id, old.task_id);
begin
  update public.workstep_tasks t set label_ids = l.ids
  from (select coalesce(array_agg(label_id order by label_id), '{}') as ids from public.workstep_task_labels where task_id = v_task_id) l
  where t.id = v_task_id and t.label_ids <> l.ids;
  return null;
end $$;

create or replace function app.workstep_count_hours() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.workstep_tasks t set actual_hours = (
    select round(sum(duration_minutes) / 60.0, 2) from public.workstep_time_entries where task_id = t.id)
  where t.id in (new.task_id, old.task_id);
  return null;
end $$;

-- ---------------------------------------------------------------- places

-- Spreads the tasks behind one that has no number left between it and the next: as few as will do, since everybody who
-- has the project open reads them again.
create or replace function app.workstep_make_room(p_task_id uuid, p_project_id uuid, p_list uuid, p_above public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_most int := 50;
  v_count int;
  v_step double precision;
begin
  while p_above.id is not null and abs(p_above.position) < 1e13 loop
    select count(*), (max(position) - p_above.position) / v_most into v_count, v_step
    from (
      select position from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list
        and (position, id) > (p_above.position, p_above.id) and id <> p_task_id
      order by position, id limit v_most) behind;
    -- At the end of the list there is all the room one wants.
    if v_count < v_most then v_step := 1000; end if;
    -- Enough for some twenty more in the same place.
    if v_step > greatest(abs(p_above.position), 1) * 1e-9 then
      update public.workstep_tasks t set position = p_above.position + v_step * n.n
      from (
        select id, row_number() over (order by position, id) as n from public.workstep_tasks
        where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list
          and (position, id) > (p_above.position, p_above.id) and id <> p_task_id
        order by position, id limit v_most - 1) n
      where t.id = n.id;
      return;
    end if;
    v_most := v_most * 5;
  end loop;
  update public.workstep_tasks t set position = n.n * 1000
  from (select id, row_number() over (order by position, id) as n from public.workstep_tasks
    where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and id <> p_task_id) n
  where t.id = n.id;
end $$;

-- Where a task finds room between the neighbours that its mover saw. One at a time in each list, or two that are
-- dropped into the same gap could never be parted again. It looks past the rules of the rows, as those keep the list's
-- index from being used; only whoever may move the task gets here.
create or replace function app.workstep_room(
  p_task_id uuid, p_project_id uuid, p_list uuid, p_wanted double precision, p_above uuid, p_below uuid
) returns double precision language plpgsql security definer set search_path = '' as $$
declare
  v_above public.workstep_tasks;
  v_below public.workstep_tasks;
  v_room double precision;
begin
  perform pg_advisory_xact_lock(hashtextextended('workstep ' || p_list, 0));
  for v_try in 1..2 loop
    select * into v_above from public.workstep_tasks
    where id = p_above and id <> p_task_id and project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list;
    if v_above.id is null then
      select * into v_below from public.workstep_tasks
      where id = p_below and id <> p_task_id and project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list;
    end if;
    if v_above.id is null and v_below.id is null then
      -- Its neighbours have left, or nobody named them: then it only mustn't stand in another's place.
      select * into v_above from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and position = p_wanted and id <> p_task_id
      order by id desc limit 1;
      if v_above.id is null then return p_wanted; end if;
    end if;
    if v_above.id is not null then
      select * into v_below from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and (position, id) > (v_above.position, v_above.id)
        and id <> p_task_id
      order by position, id limit 1;
    else
      select * into v_above from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and (position, id) < (v_below.position, v_below.id)
        and id <> p_task_id
      order by position desc, id desc limit 1;
    end if;
    v_room := case
      when coalesce(p_wanted > v_above.position, true) and coalesce(p_wanted < v_below.position, true) and abs(p_wanted) < 1e14 then p_wanted
      when v_below.id is null then v_above.position + 1000
      when v_above.id is null then v_below.position - 500
      else (v_above.position + v_below.position) / 2 end;
    if coalesce(v_room > v_above.position, true) and coalesce(v_room < v_below.position, true) and abs(v_room) < 1e14 then return v_room; end if;
    perform app.workstep_make_room(p_task_id, p_project_id, p_list, v_above);
  end loop;
  return v_room;
end $$;

-- A project's tasks, or some of them, without their descriptions, which come when one is opened. The names of the
-- fields stand there once: ten thousand tasks are written and read in half the time.
create or replace function public.workstep_read_tasks(p_project_id uuid, p_ids uuid[] default null) returns json
language sql stable set search_path = '' as $$
  select json_build_object(
    'fields', array['id', 'title', 'section_id', 'parent_task_id', 'position',
      'status', 'priority', 'is_completed', 'completed_at', 'due_date', 'start_date',
      'assignee_id', 'estimated_hours', 'actual_hours', 'is_recurring', 'recurrence_rule',
      'sprint_id', 'milestone_id', 'field_values', 'label_ids', 'deleted_at', 'created_by', 'created_at', 'updated_at'],
    'tasks', coalesce(json_agg(json_build_array(id, title, section_id, parent_task_id, position,
      status, priority, is_completed, completed_at, due_date, start_date,
      assignee_id, estimated_hours, actual_hours, is_recurring, recurrence_rule,
      sprint_id, milestone_id, field_values, label_ids, deleted_at, created_by, created_at, updated_at)), '[]'))
  from public.workstep_tasks where project_id = p_project_id and (p_ids is null or id = any (p_ids))
$$;
select app.offer('public.workstep_read_tasks(uuid,uuid[])', 'authenticated');

-- Stores one change of a project's tasks, as public.change_kept_rows does. Beside columns, a task's changes may name
-- one label ("label.<id>": true or false) or one field ("field.<id>"); the others stay as they are, whoever writes
-- them. "along" holds the neighbours of moved tasks, the day where their mover is, and whether they come from a file.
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
  if p_change #> '{along,is_import}' = 'true' and v_changed = '{}' then perform set_config('app.is_quiet', 'on', true); end if;
  perform set_config('app.today', coalesce(p_change #>> '{along,today}', ''), true), set_config('app.is_undo', coalesce(p_change ->> 'is_undo', ''), true);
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
    -- Its section may have been deleted while this waited.
    v_list := coalesce(v_task.parent_task_id, (select id from public.workstep_sections
      where project_id = p_project_id and id = case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else v_task.section_id end), p_project_id);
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

-- ---------------------------------------------------------------- repeating

create or replace function app.workstep_days(p_text text) returns int language sql immutable set search_path = '' as $$
  select case when p_text ~ '^\d{1,4}$' then p_text::int end
$$;

-- The first day of a rule after the given one that lies ahead, or null once the rule has ended. The page shows the
-- same day beforehand (src/lib/tasks/recurrence.ts).
create or replace function app.workstep_next_date(p_rule jsonb, p_from date, p_today date) returns date
language plpgsql immutable set search_path = '' as $$
declare
  v_frequency constant text := coalesce(p_rule ->> 'frequency', 'weekly');
  v_count constant int := greatest(coalesce(app.workstep_days(p_rule ->> 'interval'), 1), 1);
  v_anchor constant int := coalesce(nullif(app.workstep_days(p_rule ->> 'day_of_month'), 0), extract(day from p_from)::int);
  v_days constant int[] := array(
    select distinct app.workstep_days(d) from jsonb_array_elements_text(app.list(p_rule -> 'days_of_week')) d
    where app.workstep_days(d) between 0 and 6);
  -- After so many days it begins anew.
  v_round constant int := case when v_frequency in ('daily', 'custom') then v_count when v_frequency = 'biweekly' then 14
    when v_frequency not in ('monthly', 'quarterly', 'yearly') then 7 * v_count end;
  v_date date := p_from;
begin
  if p_rule -> 'paused' = 'true' then return null; end if;
  if v_round is not null and p_from < p_today then v_date := p_from + (p_today - p_from) / v_round * v_round; end if;
  loop
    v_date := case v_frequency
      when 'daily' then app.next_run_date(v_date, 'daily', v_count, v_anchor)
      when 'custom' then app.next_run_date(v_date, 'daily', v_count, v_anchor)
      when 'biweekly' then app.next_run_date(v_date, 'weekly', 2, v_anchor)
      when 'monthly' then app.next_run_date(v_date, 'monthly', v_count, v_anchor)
      when 'quarterly' then app.next_run_date(v_date, 'quarterly', 1, v_anchor)
      when 'yearly' then app.next_run_date(v_date, 'yearly', v_count, v_anchor)
      else app.next_run_date(v_date, 'weekly', v_count, v_anchor, v_days) end;
    exit when v_date > p_today or v_date > p_from + 40000;
  end loop;
  return case when v_date <= coalesce((app.read_moment(p_rule ->> 'end_date') at time zone 'UTC')::date, 'infinity') then v_date end;
end $$;

-- Today where the person is who changes tasks: late in an American evening, it may be tomorrow already for their
-- workspace. Their device says it, and isn't believed where it is days away. Where nobody is there, it is the workspace's.
create or replace function app.workstep_today(p_workspace_id uuid) returns date language sql stable set search_path = '' as $$
  select case when abs(said.day - shared.day) <= 2 then said.day else shared.day end
  from (select (now() at time zone app.workspace_zone(p_workspace_id))::date as day) shared,
    (select (app.read_moment(nullif(current_setting('app.today', true), '')) at time zone 'UTC')::date as day) said
$$;

-- Whether a task that was made by itself is still as it was, with nothing that people have added.
create or replace function app.workstep_is_untouched(p_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.workstep_tasks where id = p_id and deleted_at is null and updated_at = created_at)
    and not exists (select from public.workstep_tasks where parent_task_id = p_id and (updated_at <> created_at or created_at <> (
      select created_at from public.workstep_tasks where id = p_id)))
    and not exists (select from public.workstep_comments where task_id = p_id)
    and not exists (select from public.workstep_attachments where task_id = p_id)
    and not exists (select from public.workstep_time_entries where task_id = p_id)
    and not exists (select from public.workstep_timers where task_id = p_id)
$$;

-- Makes the next task of a repeating one that is finished, with its subtasks open again. Null where the rule has ended.
create or replace function app.workstep_repeat(p_task public.workstep_tasks, p_before public.workstep_tasks) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workstep_today(p_task.workspace_id);
  v_from constant date := coalesce(p_task.due_date, v_today);
  v_next constant date := app.workstep_next_date(p_task.recurrence_rule, v_from, v_today);
  v_rule jsonb := p_task.recurrence_rule;
  -- Dragged to "Done", it goes on where it came from.
  v_section uuid := p_before.section_id;
  v_id uuid;
begin
  if v_next is null or v_next > '2999-12-31' then return null; end if;
  -- From the 31st on, a short month would shorten all that follow.
  if v_rule ->> 'frequency' in ('monthly', 'quarterly', 'yearly') and extract(day from v_from) > 28 and not v_rule ? 'day_of_month' then
    v_rule := v_rule || jsonb_build_object('day_of_month', extract(day from v_from)::int);
  end if;
  if exists (select from public.workstep_sections where id = v_section and status = 'done') then
    select id into v_section from public.workstep_sections
    where project_id = p_task.project_id and status is distinct from 'done' order by position, id limit 1;
  end if;
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority, due_date, start_date,
    assignee_id, estimated_hours, position, is_recurring, recurrence_rule, field_values, label_ids, created_by)
  values (p_task.workspace_id, p_task.project_id, v_section, p_task.parent_task_id, p_task.title, p_task.description, p_task.priority, v_next,
    v_next - (v_from - p_task.start_date), p_task.assignee_id, p_task.estimated_hours,
    coalesce((select max(position) from public.workstep_tasks
      where coalesce(parent_task_id, section_id, project_id) = coalesce(p_task.parent_task_id, v_section, p_task.project_id)), 0) + 1000,
    true, v_rule, p_task.field_values, p_task.label_ids, p_before.created_by)
  returning id into v_id;
  -- Each step keeps its distance from the day of the whole.
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority,
    assignee_id, estimated_hours, position, field_values, label_ids, created_by, start_date, due_date)
  select workspace_id, project_id, v_section, v_id, title, description, priority, assignee_id, estimated_hours, position, field_values, label_ids, created_by,
    least(start_date + (v_next - v_from), '2999-12-31'), least(due_date + (v_next - v_from), '2999-12-31')
  from public.workstep_tasks where parent_task_id = p_task.id and deleted_at is null;
  insert into public.workstep_task_watchers (workspace_id, task_id, user_id)
  select workspace_id, v_id, user_id from public.workstep_task_watchers where task_id = p_task.id;
  return v_id;
end $$;

-- ---------------------------------------------------------------- what waits for what

-- Edges with an end in the project. Blockers of other projects come with their name and state.
create or replace function public.workstep_dependencies(p_project_id uuid)
returns table (id uuid, task_id uuid, depends_on_task_id uuid, dependency_type text, created_by uuid, is_open boolean, waiting_title text, blocker_title text)
language sql stable set search_path = '' as $$
  select d.id, d.task_id, d.depends_on_task_id, d.dependency_type, d.created_by, not b.is_completed, t.title, b.title
  from public.workstep_task_dependencies d
  join public.workstep_tasks t on t.id = d.task_id and t.deleted_at is null
  join public.workstep_tasks b on b.id = d.depends_on_task_id and b.deleted_at is null
  where t.project_id = p_project_id or b.project_id = p_project_id
  order by d.created_at, d.id
$$;
select app.offer('public.workstep_dependencies(uuid)', 'authenticated');

create or replace function public.workstep_add_dependency(p_task_id uuid, p_depends_on_task_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_id uuid;
begin
  select * into v_task from public.workstep_tasks where id = p_task_id and deleted_at is null;
  perform app.workstep_require(v_task.workspace_id, 'editor');
  if p_task_id = p_depends_on_task_id then
    raise exception 'A task cannot depend on itself' using errcode = 'PT422';
  elsif not exists (select from public.workstep_tasks where id = p_depends_on_task_id and workspace_id = v_task.workspace_id and deleted_at is null) then
    raise exception 'This task is no longer there.' using errcode = 'PT404';
  end if;
  -- Two people who add at the same moment could otherwise close a circle.
  perform pg_advisory_xact_lock(hashtextextended('workstep dependencies ' || v_task.workspace_id, 0));
  if exists (select from public.workstep_task_dependencies where task_id = p_task_id and depends_on_task_id = p_depends_on_task_id) then
    raise exception 'Dependency already exists' using errcode = 'PT409';
  elsif exists (
    with recursive reached (id) as (
      select p_depends_on_task_id
      union
      select d.depends_on_task_id from reached r join public.workstep_task_dependencies d on d.task_id = r.id
    ) select from reached where id = p_task_id)
  then
    raise exception 'Circular dependency detected' using errcode = 'PT409';
  end if;
  insert into public.workstep_task_dependencies (workspace_id, project_id, task_id, depends_on_task_id, created_by)
  values (v_task.workspace_id, v_task.project_id, p_task_id, p_depends_on_task_id, auth.uid()) returning id into v_id;
  return v_id;
end $$;
select app.offer('public.workstep_add_dependency(uuid,uuid)', 'authenticated');
