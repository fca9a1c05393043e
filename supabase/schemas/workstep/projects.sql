create or replace function app.workstep_require(p_workspace_id uuid, p_role text) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_workspace_id is null or not p_workspace_id = any (app.my_workspaces(p_role)) then
    raise exception 'You may not change this.' using errcode = '42501';
  end if;
end $$;

-- What hangs on a project or a task belongs to its workspace, whatever the writer says, and stays with it.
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

create or replace function app.workstep_complete_project() returns trigger language plpgsql set search_path = '' as $$
begin
  new.description := nullif(trim(new.description), '');
  if new.status = 'active' then new.archived_at := null;
  elsif tg_op = 'INSERT' or old.status = 'active' then new.archived_at := now();
  else new.archived_at := old.archived_at;
  end if;
  return new;
end $$;

-- "Done", "In Progress" and the other names of statuses mean what they say.
create or replace function app.workstep_status_named(p_name text) returns text language sql immutable set search_path = '' as $$
  select case app.name_key(p_name)
    when 'to do' then 'todo' when 'todo' then 'todo' when 'in progress' then 'in_progress' when 'in review' then 'in_review'
    when 'blocked' then 'blocked' when 'done' then 'done' end
$$;

-- What a section stands for is chosen, or told by its name when it is made. Tasks that come to it take that status.
create or replace function app.workstep_complete_section() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then new.status := coalesce(new.status, app.workstep_status_named(new.name)); end if;
  new.position := greatest(least(new.position, 1e14), -1e14);
  return new;
end $$;

-- A sprint keeps what stood in it when it ended: what isn't done moves on, and may be done in another one.
create or replace function app.workstep_end_sprint() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.status <> 'completed' then new.ended_with := null;
  elsif old.status = 'completed' then new.ended_with := old.ended_with;
  else
    new.ended_with := (
      select jsonb_build_object('total', count(*), 'completed', count(*) filter (where is_completed),
        'left', coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', title) order by position, id) filter (where not is_completed), '[]'))
      from public.workstep_tasks where sprint_id = new.id and parent_task_id is null and deleted_at is null);
  end if;
  return new;
end $$;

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

-- Begins a project with its sections and first tasks, or not at all: {name, description, icon, color}, the names of
-- the sections, tasks as {title, section, priority}, and what each section stands for where its name doesn't say it.
create or replace function public.workstep_begin_project(
  p_workspace_id uuid, p_project jsonb, p_sections text[] default null, p_tasks jsonb default '[]', p_statuses text[] default null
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
  insert into public.workstep_sections (workspace_id, project_id, name, position, status)
  select p_workspace_id, v_project.id, name, n - 1, nullif(p_statuses[n], '')
  from unnest(coalesce(p_sections, '{"To Do","In Progress",Done}')) with ordinality s (name, n);
  insert into public.workstep_tasks (workspace_id, project_id, section_id, title, priority, position)
  select p_workspace_id, v_project.id, s.id, t ->> 'title', coalesce(nullif(t ->> 'priority', ''), 'none'), n * 1000
  from jsonb_array_elements(app.list(p_tasks)) with ordinality e (t, n)
  left join (
    select distinct on (name) id, name from public.workstep_sections where project_id = v_project.id order by name, position) s on s.name = t ->> 'section';
  perform set_config('app.is_quiet', '', true);
  return v_project;
end $$;
select app.offer('public.workstep_begin_project(uuid,jsonb,text[],jsonb,text[])', 'authenticated');

-- Tomorrow at five, where the workspace is. Named after the moment: in another zone, the same day may come again.
create or replace function app.workstep_plan_day(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('workstep-morning', jsonb_build_object('workspace_id', id), at, id || ' ' || extract(epoch from at)::bigint)
  from public.workspaces cross join app.workspace_zone(id) zone
  cross join lateral (select (date_trunc('day', now() at time zone zone) + interval '1 day 5 hours') at time zone zone as at) morning
  where id = p_workspace_id
$$;

create or replace function app.workstep_plan_days() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.workstep_plan_day(new.workspace_id);
  return null;
end $$;

-- One pass for everything that is due in a workspace: a notice for each person, the rules, and what was deleted.
create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workstep_today(p_workspace_id);
  v_present constant uuid[] := array(select user_id from public.workspace_members where workspace_id = p_workspace_id and role <> 'guest');
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  perform app.workstep_end_timer(r.user_id, r.workspace_id)
  from public.workstep_timers r join public.workstep_tasks t on t.id = r.task_id
  where t.workspace_id = p_workspace_id and t.deleted_at < now() - interval '1 day';
  delete from public.workstep_tasks where workspace_id = p_workspace_id and deleted_at < now() - interval '1 day';

  perform app.notify(tasks, 'due', array[responsible], jsonb_build_object(
    'notice', case today when 0 then '1 task is overdue' else '1 task is due today' end,
    'notices', case when today = 0 then late || ' tasks are overdue' when today = 1 then '1 task is due today' else today || ' tasks are due today' end,
    'place', case when today + late > 1 then 'my-tasks' end))
  from (
    select responsible, count(*) filter (where t.due_date = v_today) as today, count(*) filter (where t.due_date < v_today) as late,
      array_agg(t order by t.due_date desc, t.id) as tasks
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
    -- What somebody left behind, whoever gave it to them hears of.
    cross join lateral (select case when t.assignee_id = any (v_present) then t.assignee_id
      else app.first_here(p_workspace_id, t.created_by, p.created_by) end as responsible) r
    where t.workspace_id = p_workspace_id and not t.is_completed and t.deleted_at is null and t.due_date <= v_today and t.assignee_id is not null
    group by responsible
  ) due;

  perform app.workstep_start_rule(a, t)
  from public.workstep_automations a join public.workstep_projects p on p.id = a.project_id and p.status = 'active'
  join public.workstep_tasks t on t.project_id = a.project_id and not t.is_completed and t.deleted_at is null
    and t.due_date = v_today + coalesce(app.workstep_days(a.trigger_config ->> 'days_before'), 1)
  where a.workspace_id = p_workspace_id and a.trigger_type = 'due_date_approaching' and a.is_active;
end $$;
select app.offer('public.workstep_morning(uuid)', 'service_role');

-- Tasks that other apps and programs bring, after those that stand in the project without a section:
-- {title, owner, dueHint, description, priority, due_date}.
create or replace function app.workstep_take_items(p_project public.workstep_projects, p_items jsonb) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  if p_project.id is null or p_project.status <> 'active' then
    raise exception 'This project is no longer active. Choose another one.' using errcode = 'PT422';
  elsif jsonb_array_length(app.list(p_items)) not between 1 and 100 then
    raise exception 'Bring between one and a hundred tasks at once.' using errcode = 'PT422';
  end if;
  insert into public.workstep_tasks (workspace_id, project_id, title, status, priority, position, description, due_date)
  select p_project.workspace_id, p_project.id, left(trim(i ->> 'title'), 1000), 'todo',
    case when i ->> 'priority' in ('urgent', 'high', 'medium', 'low', 'none') then i ->> 'priority' else 'medium' end,
    coalesce((select floor(max(position)) + 1 from public.workstep_tasks
      where coalesce(parent_task_id, section_id, project_id) = p_project.id), 0) + n - 1,
    nullif(left(concat_ws(E'\n', nullif(trim(i ->> 'description'), ''), 'Owner: ' || nullif(trim(i ->> 'owner'), ''),
      'Due: ' || nullif(trim(i ->> 'dueHint'), '')), 100000), ''),
    (app.read_moment(i ->> 'due_date') at time zone 'UTC')::date
  from jsonb_array_elements(app.list(p_items)) with ordinality e (i, n) where trim(coalesce(i ->> 'title', '')) <> '';
  get diagnostics v_count = row_count;
  return v_count;
end $$;

create or replace function public.workstep_add_items(p_project_id uuid, p_items jsonb) returns int
language plpgsql set search_path = '' as $$
declare v_project public.workstep_projects;
begin
  select * into v_project from public.workstep_projects where id = p_project_id;
  perform app.workstep_require(v_project.workspace_id, 'editor');
  return app.workstep_take_items(v_project, p_items);
end $$;
select app.offer('public.workstep_add_items(uuid,jsonb)', 'authenticated');

-- A call of an incoming webhook, which nothing but its address lets in. Null where it opens nothing; its tasks have
-- no author, or they would fill its maker's list.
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

create or replace function app.workstep_count_failures() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.workstep_webhooks set failure_count = case new.status when 'failed' then failure_count + 1 else 0 end
  where id = new.webhook_id and (new.status = 'failed' or failure_count > 0);
  return null;
end $$;

-- Files of tasks are for everyone in the workspace. One that a task names stays as it is, until it is removed there.
create or replace function app.workstep_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$
  select not p_write or not exists (
    select from unnest(p_paths) path join public.workstep_attachments a
      on a.workspace_id::text = split_part(path, '/', 1) and path = a.workspace_id || '/workstep/' || a.file_key)
$$;

-- A file goes with the last record that names it, also where that went with its task: nothing else leads to it.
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
