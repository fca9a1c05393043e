-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.workstep_plan_morning(p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  select app.workstep_plan_day(id) from public.workspaces where id = p_workspace_id
$$;

select app.offer('public.workstep_plan_morning(uuid)', 'service_role');

create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := (now() at time zone 'UTC')::date;
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  delete from public.workstep_tasks where workspace_id = p_workspace_id and deleted_at < now() - interval '1 day';
  delete from public.workstep_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';

  perform app.workstep_notify(assignee_id, p_workspace_id, 'due',
    case when today = 0 then format('%s overdue', case late when 1 then '1 task is' else late || ' tasks are' end)
      else format('%s due today', case today when 1 then '1 task is' else today || ' tasks are' end) end,
    left(titles, 300), null, null, case when today + late = 1 then only_id end)
  from (
    select t.assignee_id, count(*) filter (where t.due_date = v_today) as today, count(*) filter (where t.due_date < v_today) as late,
      string_agg(t.title, ', ' order by t.due_date desc, t.id) as titles, (array_agg(t.id))[1] as only_id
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
set check_function_bodies = on;
-- End of the functions.
