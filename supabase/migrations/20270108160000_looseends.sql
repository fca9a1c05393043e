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

create or replace function public.my_guest_apps(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select array_remove(array[
    case when exists (
      select from public.sharewick_companies where workspace_id = p_workspace_id and id = any (app.my_guest_companies())
    ) then 'sharewick' end,
    case when exists (
      select from app.my_finance_roles() r join public.ledgra_companies c on c.id = r.company_id
      where c.workspace_id = p_workspace_id and r.role is not null
    ) then 'fiscora' end,
    case when p_workspace_id = any (app.my_workplaces()) then 'crewden' end
  ], null)
$$;

select app.offer('public.my_guest_apps(uuid)', 'authenticated');

create or replace function public.crewden_directory(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_is_hr constant boolean := p_workspace_id = any (app.my_hr_workspaces());
begin
  if p_workspace_id <> all (app.my_workplaces()) then return '[]'; end if;
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'first_name', first_name, 'last_name', last_name, 'email', email, 'phone', phone,
      'job_title', job_title, 'department_id', department_id, 'manager_id', manager_id, 'avatar_url', avatar_url, 'employment_type', employment_type)
      || case when v_is_hr then jsonb_build_object('employment_status', employment_status, 'hire_date', hire_date,
        'termination_date', termination_date, 'leaves_as', leaves_as) else '{}' end order by first_name, last_name, id), '[]')
    from public.crewden_employees where workspace_id = p_workspace_id and (v_is_hr or employment_status <> all ('{terminated,resigned}')));
end $$;

select app.offer('public.crewden_directory(uuid)', 'authenticated');

create or replace function public.crewden_invite(p_workspace_id uuid, p_email text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_letter constant jsonb := public.invite_to_workspace(p_workspace_id, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = p_workspace_id and email = v_email and accepted_at is null and expires_at > now()), 'guest'), 'crewden');
begin
  if not exists (select from public.crewden_employees
    where workspace_id = p_workspace_id and lower(trim(email)) = v_email and employment_status <> all ('{terminated,resigned}')) then
    raise exception 'Nobody who works here has the address %. Enter it in their record first.', v_email using errcode = 'PT422';
  end if;
  return v_letter;
end $$;

select app.offer('public.crewden_invite(uuid,text)', 'authenticated');

create or replace function app.tie_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_employees e set account_id = auth.uid()
  where workspace_id = new.workspace_id and lower(trim(email)) = new.email and new.email = app.my_email() and account_id is null
    and not exists (select from public.crewden_employees where workspace_id = new.workspace_id and account_id = auth.uid());
  return null;
end $$;

create or replace function app.rule_people(p_table regclass, p_is_unnamed boolean) returns void language plpgsql set search_path = '' as $$
declare
  k constant app.people_kinds := (select k from app.people_kinds k join pg_class on relname = k.name where oid = p_table);
  v_here constant text := 'workspace_id = any ((select app.my_workplaces())::uuid[])';
  v_hr constant text := format('workspace_id = any ((select %s)::uuid[])', case
    when k.owner_right = any ('{cases,private}') then 'app.my_case_workspaces()' when k.owner_right = 'pay' then 'app.my_pay_workspaces(''payroll.edit'')'
    else 'app.my_hr_workspaces()' end);
  v_first constant text := k.people[1];
  -- Without a person in it, a record is about nobody.
  v_mine constant text := coalesce((select string_agg(format('%I = any ((select app.my_people())::uuid[])', c), ' or ') from unnest(k.people) c), 'false');
  v_own constant text := case when v_first is null then 'false' else format('%I = any ((select app.my_people())::uuid[])', v_first) end;
  -- What is for everybody judges nobody.
  v_decides constant text := v_hr || case when v_first is null or k.owner_right = any ('{shared,notices}') then ''
    else format(' and coalesce(%I <> all ((select app.my_judged_people())::uuid[]), true)', v_first) end;
  v_read text;
  v_add text;
  v_change text;
begin
  v_read := case k.owner_right
    when 'shared' then v_here when 'booked' then v_here
    when 'notices' then format('%s and status = ''published'' or %s', v_here, v_hr)
    when 'hr' then v_decides
    when 'cases' then format('%s or created_by = (select auth.uid()) and %s', v_decides, v_here)
    when 'pay' then format('workspace_id = any ((select app.my_pay_workspaces(''payroll.view''))::uuid[]) or %s', v_mine)
    else format('%s or (%s) and %s', v_decides, v_mine, k.seen) end;
  v_add := case
    when k.owner_right = any ('{booked,own,private,asked,cases}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'given' then format('%s or %I = any ((select app.my_people())::uuid[])', v_decides, k.people[2])
    else v_decides end;
  if p_is_unnamed then
    v_read := format('%s or is_anonymous and %s and app.wrote_unnamed(id)', v_read, v_here);
    v_add := v_add || ' or is_anonymous and app.wrote_unnamed(id)';
  end if;
  v_change := case
    when k.owner_right = any ('{booked,own,private}') then format('%s or %s', v_decides, v_own)
    when k.owner_right = 'asked' then format('%s or %s and status = %s', v_decides, v_own, (
      select column_default from information_schema.columns where table_schema = 'public' and table_name = k.name and column_name = 'status'))
    else v_decides end;
  execute format('drop policy if exists read on %s', p_table);
  execute format('drop policy if exists add on %s', p_table);
  execute format('drop policy if exists change on %s', p_table);
  execute format('drop policy if exists remove on %s', p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_add);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_change);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_change);
end $$;

create or replace function app.my_workplaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_workspaces() || array(
    select e.workspace_id from public.crewden_employees e
    join public.workspace_members m on m.workspace_id = e.workspace_id and m.user_id = e.account_id and m.role = 'guest'
    where e.account_id = auth.uid() and e.employment_status <> all ('{terminated,resigned}'))
$$;

create or replace function app.my_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from (
    select id from public.crewden_employees where account_id = auth.uid() and workspace_id = any ((select app.my_workplaces())::uuid[])
    union all
    select id from public.crewden_employees
    where lower(trim(email)) = (select app.my_email()) and account_id is null and workspace_id = any ((select app.my_workspaces())::uuid[])
      and (select app.has_proven_address())
  ) mine
$$;

create or replace function public.crewden_me(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'person_ids', (select coalesce(jsonb_agg(id order by employment_status = any ('{terminated,resigned}'), created_at desc), '[]')
      from public.crewden_employees where id = any ((select app.my_people())::uuid[]) and workspace_id = p_workspace_id),
    'judged', to_jsonb(app.my_judged_people()),
    'is_hr', p_workspace_id = any (app.my_hr_workspaces()),
    'handles_cases', p_workspace_id = any (app.my_case_workspaces()),
    'sees_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.view')),
    'edits_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.edit')),
    'currency', app.people_currency(p_workspace_id),
    'has_finance', exists (select from public.ledgra_companies where workspace_id = p_workspace_id),
    -- Where finance itself is closed to somebody, no button leads there.
    'runs_payroll', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('payroll.edit'))),
    'pays_in', to_jsonb(app.my_paying_companies()),
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))))
  where p_workspace_id = any ((select app.my_workplaces())::uuid[])
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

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

create or replace function public.crewden_my_payslip(p_payslip_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select p.pdf_data from public.ledgra_payslips p join public.ledgra_pay_runs r on r.id = p.pay_run_id
  join public.ledgra_companies c on c.id = r.company_id and c.workspace_id = any (app.my_workplaces())
  where p.id = p_payslip_id and r.status = 'paid' and p.employee_id in (
    select 'hr-' || id from unnest(app.my_people()) id union select e.id::text from public.ledgra_employees e where e.crewden_id = any (app.my_people()))
$$;

select app.offer('public.crewden_my_payslip(uuid)', 'authenticated');

create or replace function app.dealwright_tell_mentioned() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_notify(person, new.workspace_id, 'mention', 'You were mentioned', left(new.content, 200), new.deal_id)
  from unnest(app.people_named(new.workspace_id, new.content)) person where person <> new.user_id;
  return null;
end $$;

create or replace function public.sharewick_remove_investor(p_invitation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_email text;
  v_company uuid;
  v_workspace uuid;
begin
  delete from public.sharewick_investor_invitations i using public.sharewick_companies c
  where i.id = p_invitation_id and c.id = i.company_id and c.id = any (app.my_managed_companies())
  returning i.email, c.id, c.workspace_id into v_email, v_company, v_workspace;
  if v_email is null then
    raise exception 'This invitation no longer exists, or is not yours to take back.' using errcode = '42501';
  end if;
  -- The level goes with the access, but whoever became a member, or may by now, is still held to it.
  update public.sharewick_settings
  set settings = jsonb_set(settings, '{access,people}', app.people_but(settings -> 'access', v_email))
  where company_id = v_company and settings ? 'access' and not exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = v_workspace and m.role <> 'guest' and lower(u.email) = v_email
    union all
    select from public.workspace_invitations
    where workspace_id = v_workspace and email = v_email and role <> 'guest' and accepted_at is null
  );
  if exists (
    select from public.sharewick_investor_invitations i join public.sharewick_companies c on c.id = i.company_id
    where c.workspace_id = v_workspace and i.email = v_email
    union all
    select from public.ledgra_members m join public.ledgra_companies c on c.id = m.company_id
    where c.workspace_id = v_workspace and m.email = v_email
    union all
    select from public.crewden_employees e join auth.users u on u.id = e.account_id
    where e.workspace_id = v_workspace and lower(u.email) = v_email and e.employment_status <> all ('{terminated,resigned}')
    union all
    select from public.workspace_invitations
    where workspace_id = v_workspace and email = v_email and app = 'crewden' and accepted_at is null
  ) then return; end if;
  delete from public.workspace_invitations
  where workspace_id = v_workspace and email = v_email and role = 'guest' and accepted_at is null;
  delete from public.workspace_members m using auth.users u
  where m.workspace_id = v_workspace and m.role = 'guest' and u.id = m.user_id and lower(u.email) = v_email;
end $$;

select app.offer('public.sharewick_remove_investor(uuid)', 'authenticated');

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

create trigger tie_account after update of accepted_at on public.workspace_invitations for each row
  when (new.app = 'crewden' and old.accepted_at is null and new.accepted_at is not null) execute function app.tie_account();

-- What everybody who works somewhere reads there is open to guests who work there, too.
alter policy read on public.crewden_departments using (workspace_id = any ((select app.my_workplaces())::uuid[]));
alter policy public_awards on public.crewden_awards using (is_public and workspace_id = any ((select app.my_workplaces())::uuid[]));
select app.rule_people(format('public.%I', name)::regclass,
  name = any ('{crewden_grievances,crewden_wellness,crewden_feedback,crewden_notice_board,crewden_suggestions,crewden_peer_reviews}'))
from app.people_kinds;
