-- Days that every page can read: one that it can't would close the project to everybody. What stands there stays.
do $$
declare v record;
begin
  for v in select * from (values ('tasks', 'due_date'), ('tasks', 'start_date'), ('sprints', 'start_date'), ('sprints', 'end_date'),
    ('milestones', 'due_date'), ('time_entries', 'day')) c (name, day)
  loop
    execute format('alter table public.workstep_%s add check (%I between ''0001-01-01'' and ''2999-12-31'') not valid', v.name, v.day);
  end loop;
end $$;

-- They come along with every task of a project.
alter table public.workstep_tasks
  add check (length(field_values::text) <= 200000) not valid,
  add check (length(recurrence_rule::text) <= 2000
    and coalesce(jsonb_typeof(recurrence_rule -> 'days_of_week') in ('array', 'null'), true)
    and coalesce(recurrence_rule ->> 'interval' ~ '^\d{1,3}$', true)
    and coalesce(recurrence_rule ->> 'day_of_month' ~ '^\d{1,2}$', true)) not valid;

-- A shared view of somebody who has left would otherwise stay for good.
drop policy own_to_remove on public.workstep_views;
create policy own_or_managed_to_remove on public.workstep_views as restrictive for delete to authenticated
  using (user_id = (select auth.uid()) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[]));

-- The day in which a task can be brought back begins when the deletion arrives, also from a train. A time that is
-- about right stays as it is: by it, the window that wrote it knows what to take back.
create trigger deleted before update on public.workstep_tasks for each row
  when (current_user = 'authenticated' and new.deleted_at is distinct from old.deleted_at
    and new.deleted_at not between now() - interval '12 hours' and now() + interval '12 hours')
  execute function app.stamp_row('{}', '{deleted_at}');
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function workstep_task_project(uuid);

create or replace function public.workstep_report(p_workspace_id uuid, p_project_id uuid, p_days int, p_today date) returns jsonb
language sql stable set search_path = '' as $$
  with task as (
    select t.status, t.priority, t.assignee_id, coalesce(not t.is_completed and t.due_date < p_today, false) as is_late,
      -- Counted from the week's Monday.
      case when t.created_at >= w.first then ((t.created_at at time zone 'UTC')::date - w.first) / 7 end as made,
      case when t.completed_at >= w.first then ((t.completed_at at time zone 'UTC')::date - w.first) / 7 end as finished,
      extract(epoch from t.completed_at - t.created_at) as seconds,
      p_days is null or not t.is_completed or t.completed_at >= p_today - p_days + 1 as is_shown
    from (select (date_trunc('week', p_today::timestamp))::date
      - 7 * (case when p_days is null then 12 else least(greatest(ceil(p_days / 7.0)::int, 1), 520) end - 1) as first) w, public.workstep_tasks t
    where t.workspace_id = p_workspace_id and t.deleted_at is null and t.parent_task_id is null
      and (t.project_id = p_project_id or p_project_id is null and t.project_id in (
        select id from public.workstep_projects where workspace_id = p_workspace_id and status = 'active'))
      and (p_days is null or not t.is_completed or t.completed_at >= least(w.first, p_today - p_days + 1))
  ), counted as materialized (
    -- One pass over the tasks, however many there are; the rest adds up what is left.
    select status, priority, assignee_id, is_late, made, finished, is_shown, count(*) as n, sum(seconds) as seconds
    from task group by status, priority, assignee_id, is_late, made, finished, is_shown
  ), shown as (select * from counted where is_shown)
  select jsonb_build_object(
    'total', coalesce(sum(n), 0), 'completed', coalesce(sum(n) filter (where status = 'done'), 0),
    'in_progress', coalesce(sum(n) filter (where status = 'in_progress'), 0), 'overdue', coalesce(sum(n) filter (where is_late), 0),
    'avg_days', coalesce(round((sum(seconds) filter (where status = 'done') / 86400 / sum(n) filter (where status = 'done'))::numeric, 1), 0),
    'status', (select coalesce(jsonb_object_agg(status, n), '{}') from (select status, sum(n) as n from shown group by status) s),
    'priority', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, sum(n) as n from shown group by priority) s),
    'members', (select coalesce(jsonb_agg(m order by m.completed desc, m.in_progress desc, m.user_id), '[]') from (
      select assignee_id as user_id, coalesce(sum(n) filter (where status = 'done'), 0) as completed,
        coalesce(sum(n) filter (where status <> 'done' and not is_late), 0) as in_progress, coalesce(sum(n) filter (where is_late), 0) as overdue
      from shown where assignee_id is not null group by assignee_id) m),
    'weeks', (select jsonb_agg(jsonb_build_object('start', date_trunc('week', p_today::timestamp)::date - 7 * (weeks - 1 - i),
        'created', (select coalesce(sum(n), 0) from counted where made = i), 'completed', (select coalesce(sum(n), 0) from counted where finished = i)) order by i)
      from (select case when p_days is null then 12 else least(greatest(ceil(p_days / 7.0)::int, 1), 520) end as weeks) w, generate_series(0, weeks - 1) i))
  from shown
$$;

select app.offer('public.workstep_report(uuid,uuid,integer,date)', 'authenticated');

create or replace function public.workstep_find_tasks(p_workspace_id uuid, p_words text[]) returns table (id uuid, project_id uuid, title text, project_name text, is_completed boolean)
language sql stable set search_path = '' as $$
  select t.id, t.project_id, t.title, p.name, t.is_completed
  from (select array(
      select '%' || regexp_replace(lower(w), '([\\%_])', '\\\1', 'g') || '%' from unnest(p_words[:20]) w) offset 0) sought (words),
    public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
  where t.workspace_id = p_workspace_id and t.deleted_at is null and lower(t.title) like all (words)
  order by t.is_completed, t.updated_at desc, t.id limit 20
$$;

select app.offer('public.workstep_find_tasks(uuid,text[])', 'authenticated');

create or replace function public.workstep_stop_timer(p_day date, p_minutes int default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_timer public.workstep_timers;
  v_today constant date := (now() at time zone 'UTC')::date;
  v_minutes int := p_minutes;
begin
  select * into v_timer from public.workstep_timers where user_id = auth.uid() for update;
  if v_timer.user_id is null then return null; end if;
  -- Whoever was removed meanwhile writes nothing there any more.
  if not v_timer.workspace_id = any (app.my_workspaces('editor')) then
    delete from public.workstep_timers where user_id = auth.uid();
    return null;
  end if;
  if v_minutes is null then
    v_minutes := greatest(1, floor(extract(epoch from clock_timestamp() - v_timer.started_at) / 60 + 0.5));
    if v_minutes > 1440 then
      raise exception 'This timer ran for more than a day. Say how many minutes to record.' using errcode = 'PT409', detail = 'too_long';
    end if;
  end if;
  insert into public.workstep_time_entries (task_id, user_id, workspace_id, duration_minutes, started_at, ended_at, day)
  values (v_timer.task_id, auth.uid(), v_timer.workspace_id, v_minutes, v_timer.started_at, clock_timestamp(),
    case when p_day between v_today - 1 and v_today + 1 then p_day else v_today end);
  delete from public.workstep_timers where user_id = auth.uid();
  return v_minutes;
end $$;

select app.offer('public.workstep_stop_timer(date,integer)', 'authenticated');

create or replace function app.workstep_belong() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_home jsonb;
  v_old jsonb;
begin
  if tg_op = 'UPDATE' then
    v_old := to_jsonb(old);
    -- What it hung on may be gone. Then it hangs on nothing else.
    if v_new ->> 'id' <> v_old ->> 'id'
      or v_new ->> 'project_id' is not null and v_new -> 'project_id' <> v_old -> 'project_id'
      or v_new ->> 'task_id' is not null and v_new -> 'task_id' <> v_old -> 'task_id'
    then
      raise exception 'This stays where it is.' using errcode = '42501';
    end if;
    return new;
  end if;
  if v_new ? 'task_id' then
    select jsonb_build_object('workspace_id', workspace_id, 'project_id', project_id, 'task_title', title) into v_home
    from public.workstep_tasks where id = (v_new ->> 'task_id')::uuid;
  else
    select jsonb_build_object('workspace_id', workspace_id) into v_home
    from public.workstep_projects where id = (v_new ->> 'project_id')::uuid;
  end if;
  if v_home is null then
    raise exception '%', case when v_new ? 'task_id' then 'This task is no longer there.' else 'This project is no longer there.' end
      using errcode = 'PT404';
  elsif v_new ? 'label_id' and not exists (
    select from public.workstep_labels where id = (v_new ->> 'label_id')::uuid and workspace_id = (v_home ->> 'workspace_id')::uuid)
  then
    raise exception 'This label is no longer there.' using errcode = 'PT404';
  end if;
  return jsonb_populate_record(new, v_home);
end $$;

create or replace function app.workstep_complete_section() returns trigger language plpgsql set search_path = '' as $$
begin
  new.status := case when tg_op = 'INSERT' then app.workstep_status_named(new.name) else old.status end;
  new.position := greatest(least(new.position, 1e14), -1e14);
  return new;
end $$;

create or replace function public.workstep_begin_project(
  p_workspace_id uuid, p_project jsonb, p_sections text[] default null, p_tasks jsonb default '[]'
) returns public.workstep_projects language plpgsql set search_path = '' as $$
declare v_project public.workstep_projects;
begin
  perform app.workstep_require(p_workspace_id, 'editor');
  if cardinality(p_sections) > 200 or jsonb_array_length(app.list(p_tasks)) > 10000 then
    raise exception 'A project begins with 200 sections and 10,000 tasks at most.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  insert into public.workstep_projects (workspace_id, name, description, icon, color)
  values (p_workspace_id, p_project ->> 'name', p_project ->> 'description',
    coalesce(nullif(p_project ->> 'icon', ''), '📋'), coalesce(nullif(p_project ->> 'color', ''), '#d946ef'))
  returning * into v_project;
  insert into public.workstep_sections (workspace_id, project_id, name, position)
  select p_workspace_id, v_project.id, name, n - 1
  from unnest(coalesce(p_sections, '{"To Do","In Progress",Done}')) with ordinality s (name, n);
  insert into public.workstep_tasks (workspace_id, project_id, section_id, title, priority, position)
  select p_workspace_id, v_project.id, s.id, t ->> 'title', coalesce(nullif(t ->> 'priority', ''), 'none'), n * 1000
  from jsonb_array_elements(app.list(p_tasks)) with ordinality e (t, n)
  left join (
    select distinct on (name) id, name from public.workstep_sections where project_id = v_project.id order by name, position) s on s.name = t ->> 'section';
  perform set_config('app.is_quiet', '', true);
  return v_project;
end $$;

select app.offer('public.workstep_begin_project(uuid,jsonb,text[],jsonb)', 'authenticated');

create or replace function public.workstep_take_call(p_webhook_id uuid, p_items jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hook public.workstep_webhooks;
  v_project public.workstep_projects;
  v_count int;
begin
  update public.workstep_webhooks set
    minute = date_trunc('minute', now()), calls = case when minute = date_trunc('minute', now()) then calls + 1 else 1 end
  where id = p_webhook_id and direction = 'incoming' and is_active returning * into v_hook;
  if v_hook.id is null then return null; end if;
  if v_hook.calls > 60 then return '{"is_over": true}'; end if;
  select * into v_project from public.workstep_projects
  where workspace_id = v_hook.workspace_id and status = 'active' and id = coalesce(v_hook.project_id, id)
  order by updated_at desc, id limit 1;
  perform set_config('app.actor', format('Webhook “%s”', v_hook.name), true);
  v_count := app.workstep_take_items(v_project, p_items);
  insert into public.webhook_deliveries (app, workspace_id, webhook_id, event, payload, status, status_code, delivered_at)
  values ('workstep', v_hook.workspace_id, v_hook.id, 'incoming', jsonb_build_object('tasks', v_count), 'delivered', 200, now());
  delete from public.webhook_deliveries where webhook_id = v_hook.id and created_at < now() - interval '30 days';
  perform set_config('app.actor', '', true);
  return jsonb_build_object('created', v_count, 'project', v_project.name);
end $$;

select app.offer('public.workstep_take_call(uuid,jsonb)', 'service_role');

create or replace function app.workstep_drop_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('workstep-remove-files', jsonb_build_object('paths', jsonb_agg(path)))
  from (
    select path, row_number() over () / 200 as part
    from (
      select distinct workspace_id || '/workstep/' || file_key as path from gone g
      where not exists (select from public.workstep_attachments where workspace_id = g.workspace_id and file_key = g.file_key)
    ) p
  ) parts
  group by part;
  return null;
end $$;

create or replace function app.workstep_start_rule(p_rule public.workstep_automations, p_task public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  -- Rules that set each other off come to rest.
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
begin
  if v_round > 5 or app.workstep_is_quiet() then return; end if;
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
          update public.workstep_tasks set due_date = (now() at time zone 'UTC')::date + coalesce(app.workstep_days(v_config ->> 'days'), 0)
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
  if v_error is not null and not exists (
    select from public.workstep_notifications where user_id = v_rule.created_by and type = 'failed' and not is_read and title = format('“%s” failed', v_rule.name))
  then
    perform app.workstep_notify(v_rule.created_by, v_rule.workspace_id, 'failed', format('“%s” failed', v_rule.name), v_error, v_rule.project_id, null, v_task.id);
  end if;
end $$;

select app.offer('public.workstep_settle_rule(uuid,text,boolean,jsonb)', 'service_role');

create or replace function app.workstep_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.user_id := auth.uid();
    new.rule_name := null;
    new.reactions := '{}';
    -- An answer to what was deleted meanwhile stands for itself.
    new.parent_id := (select id from public.workstep_comments where id = new.parent_id and task_id = new.task_id);
    return new;
  end if;
  if new.user_id is distinct from old.user_id or new.rule_name is distinct from old.rule_name or new.reactions <> old.reactions
    or new.parent_id is distinct from old.parent_id or new.content <> old.content and old.user_id is distinct from auth.uid()
  then
    raise exception 'Only its author can change this comment.' using errcode = '42501';
  end if;
  new.is_edited := old.is_edited or new.content <> old.content;
  return new;
end $$;

create or replace function app.workstep_follow_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_task public.workstep_tasks;
begin
  select * into v_task from public.workstep_tasks where id = new.task_id;
  perform app.workstep_log(new.workspace_id, v_task.project_id, new.task_id, 'comment_added', null, null, new.content, v_task.title);
  perform app.workstep_notify(p.user_id, new.workspace_id, case when p.is_named then 'mention' else 'comment' end,
    case when p.is_named then 'You were mentioned' else 'New comment: ' || left(v_task.title, 200) end,
    left(new.content, 200), v_task.project_id, new.user_id, new.task_id)
  from (
    select m.user_id, coalesce(f.display_name, '') <> ''
      -- "@Anna" is not Ann. Where letters have no case, words follow a name without a space.
      and lower(new.content) ~ ('@' || regexp_replace(lower(f.display_name), '(\W)', '\\\1', 'g') || '(?![[:lower:]])') as is_named
    from public.workspace_members m left join public.profiles f on f.user_id = m.user_id where m.workspace_id = new.workspace_id
  ) p
  where p.is_named or p.user_id = v_task.assignee_id
    or exists (select from public.workstep_task_watchers w where w.task_id = new.task_id and w.user_id = p.user_id);
  perform app.workstep_tell(v_task, 'comment.added', jsonb_build_object('comment', jsonb_build_object('id', new.id, 'content', new.content)));
  perform app.workstep_start_rules(v_task, 'comment_added');
  return null;
end $$;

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
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.assignee_id)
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
    update public.workstep_tasks t set position = n.n * 1000
    from (select id, row_number() over (order by position, id) as n from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and id <> p_task_id) n
    where t.id = n.id;
  end loop;
  return v_room;
end $$;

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

create or replace function app.workstep_repeat(p_task public.workstep_tasks, p_before public.workstep_tasks) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workstep_today();
  v_from constant date := coalesce(p_task.due_date, v_today);
  v_next constant date := app.workstep_next_date(p_task.recurrence_rule, v_from, v_today);
  v_rule jsonb := p_task.recurrence_rule;
  -- Dragged to "Done", it goes on where it came from.
  v_section uuid := p_before.section_id;
  v_id uuid;
begin
  if v_next is null or v_next > '2999-12-31' then return false; end if;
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
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority,
    assignee_id, estimated_hours, position, field_values, label_ids, created_by)
  select workspace_id, project_id, v_section, v_id, title, description, priority, assignee_id, estimated_hours, position, field_values, label_ids, created_by
  from public.workstep_tasks where parent_task_id = p_task.id and deleted_at is null;
  insert into public.workstep_task_watchers (workspace_id, task_id, user_id)
  select workspace_id, v_id, user_id from public.workstep_task_watchers where task_id = p_task.id;
  return true;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger drop_files after delete on public.workstep_attachments referencing old table as gone
  for each statement execute function app.workstep_drop_files();
