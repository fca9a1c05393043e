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

-- Writes down what the timer ran for, on the day where its person is, or the minutes given in its place. One that was
-- forgotten for more than a day is no day's work: then the minutes have to be given. Null where none runs.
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

create or replace function public.workstep_cancel_timer() returns void language sql security definer set search_path = '' as $$
  delete from public.workstep_timers where user_id = auth.uid()
$$;
select app.offer('public.workstep_cancel_timer()', 'authenticated');

-- Writes down what a timer ran for that its person can't stop any more. Of one that was forgotten nobody knows better,
-- so it counts a day at most, and says so.
create or replace function app.workstep_end_timer(p_user_id uuid, p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.workstep_time_entries (task_id, user_id, workspace_id, duration_minutes, started_at, ended_at, description)
  select t.task_id, t.user_id, t.workspace_id, least(greatest(floor(minutes + 0.5), 1), 1440), t.started_at, clock_timestamp(),
    case when minutes > 1440 then format('The timer ran for %s hours.', floor(minutes / 60)) end
  from public.workstep_timers t
  cross join lateral (select extract(epoch from clock_timestamp() - t.started_at) / 60 as minutes) ran
  -- Their account or the whole workspace may be what goes.
  where t.user_id = p_user_id and t.workspace_id = p_workspace_id
    and exists (select from auth.users where id = p_user_id) and exists (select from public.workspaces where id = p_workspace_id);
  delete from public.workstep_timers where user_id = p_user_id and workspace_id = p_workspace_id;
$$;

-- Whoever leaves, or may only read from now on.
create or replace function app.workstep_follow_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or app.role_rank(new.role) < app.role_rank('editor') then
    perform app.workstep_end_timer(old.user_id, old.workspace_id);
  end if;
  return null;
end $$;
