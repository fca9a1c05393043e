-- How often somebody called an outside service today that costs whoever runs the system.
create table app.paid_calls (
  user_id uuid references auth.users on delete cascade,
  service text,
  day date,
  count int not null default 1,
  primary key (user_id, service, day)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.count_paid_call(p_user_id uuid, p_service text, p_per_day int) returns void
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not exists (select from public.workspace_members where user_id = p_user_id and role <> 'guest') then
    raise exception 'Only members of a workspace can do that.' using errcode = '42501';
  end if;
  delete from app.paid_calls where day < current_date;
  insert into app.paid_calls as c (user_id, service, day) values (p_user_id, p_service, current_date)
  on conflict (user_id, service, day) do update set count = c.count + 1 returning count into v_count;
  if v_count > p_per_day then
    raise exception 'You have asked for % companies today, which is the most. Go on tomorrow.', p_per_day
      using errcode = 'PT429', detail = 'throttled';
  end if;
end $$;

select app.offer('public.count_paid_call(uuid,text,int)', 'service_role');

create or replace function app.pay_facts(p_people uuid[]) returns table (employee_id uuid, facts jsonb)
language sql stable security definer set search_path = '' as $$
  with salaries as (
    select s.employee_id, jsonb_agg(jsonb_build_object('from', from_day, 'salary', salary) order by from_day) as list
    from public.crewden_salaries s where s.employee_id = any (p_people) group by 1
  ), unpaid as (
    select s.employee_id, jsonb_agg(jsonb_build_object('start_date', from_day, 'end_date', until_day)) as list
    from public.crewden_sabbaticals s cross join lateral (
      select coalesce(actual_start_date, planned_start_date) as from_day, coalesce(actual_end_date, planned_end_date, '2999-12-31') as until_day) d
    where s.employee_id = any (p_people) and pay_status = 'unpaid' and status = any ('{approved,active,completed}') and from_day <= until_day group by 1
  ), adjustments as (
    select a.employee_id, jsonb_agg(jsonb_build_object('id', a.id, 'amount', amount, 'currency', currency, 'kind', adjustment_type,
      'percentage', case when calculation_method = 'percentage' then percentage end,
      'is_untaxed', adjustment_type = 'reimbursement' or tax_treatment = 'non_taxable' or not is_taxable,
      'day', coalesce(effective_date, a.created_at::date), 'is_recurring', is_recurring, 'is_in_draft', run.status is not null)
      order by effective_date, a.id) as list
    from public.crewden_payroll_adjustments a left join lateral (
      select r.status from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id
      where l.adjustment_ids <> '{}' and l.adjustment_ids @> array[a.id] limit 1) run on not is_recurring
    where a.employee_id = any (p_people) and a.status = 'approved' and coalesce(run.status, 'draft') = 'draft' group by 1
  )
  select id, jsonb_build_object('salaries', coalesce(s.list, '[]'), 'unpaid', coalesce(u.list, '[]'), 'adjustments', coalesce(a.list, '[]'))
  from unnest(p_people) id left join salaries s on s.employee_id = id left join unpaid u on u.employee_id = id
  left join adjustments a on a.employee_id = id
$$;

create or replace function app.dealwright_tell_mentioned() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_notify(person, new.workspace_id, 'mention', 'You were mentioned', left(new.content, 200), new.deal_id)
  from unnest(app.people_named(new.workspace_id, new.content)) person where person <> new.user_id;
  return null;
end $$;

create or replace function app.workstep_follow_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_task public.workstep_tasks;
  v_named constant uuid[] := app.people_named(new.workspace_id, new.content);
begin
  select * into v_task from public.workstep_tasks where id = new.task_id;
  perform app.workstep_log(new.workspace_id, v_task.project_id, new.task_id, 'comment_added', null, null, new.content, v_task.title);
  perform app.workstep_notify(m.user_id, new.workspace_id, case when m.user_id = any (v_named) then 'mention' else 'comment' end,
    case when m.user_id = any (v_named) then 'You were mentioned' else 'New comment: ' || left(v_task.title, 200) end,
    left(new.content, 200), v_task.project_id, new.user_id, new.task_id)
  from public.workspace_members m
  where m.workspace_id = new.workspace_id and (m.user_id = any (v_named) or m.user_id = v_task.assignee_id
    or exists (select from public.workstep_task_watchers w where w.task_id = new.task_id and w.user_id = m.user_id));
  perform app.workstep_tell(v_task, 'comment.added', jsonb_build_object('comment', jsonb_build_object('id', new.id, 'content', new.content)));
  perform app.workstep_start_rules(v_task, 'comment_added');
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
