-- What HR changes its mind about, and what people can't grant themselves.

-- ---------------------------------------------------------------- triggers

drop trigger follow_transfer on public.crewden_transfers;
create trigger follow_transfer after insert or delete or update of employee_id, effective_date, salary_after on public.crewden_transfers
  for each row execute function app.follow_transfer();
drop trigger follow_separation on public.crewden_separations;
create trigger follow_separation after insert or delete or update of employee_id, last_working_date, separation_type on public.crewden_separations
  for each row execute function app.follow_separation();

-- Somebody else says that a skill is real.
drop trigger complete on public.crewden_skills;
create trigger complete before insert or update on public.crewden_skills for each row
  execute function app.complete_people_record('{"decided": {"verified_at": null}}', 'own', 'employee_id');
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.let_go(p_employee_id uuid, p_last_day date, p_status text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_last_day < (select hire_date from public.crewden_employees where id = p_employee_id) then
    raise exception 'The last day comes after the first one.' using errcode = '23514';
  end if;
  update public.crewden_employees set termination_date = p_last_day, leaves_as = p_status,
    employment_status = case when p_last_day < current_date then p_status
      when employment_status = any ('{terminated,resigned}') then 'active' else employment_status end
  where id = p_employee_id;
end $$;

create or replace function public.crewden_leave(p_employee_id uuid, p_last_day date, p_status text default 'resigned') returns void
language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_hr(p_employee_id);
begin
  if p_last_day is null then
    raise exception 'Say which day is their last one.' using errcode = '23514';
  elsif p_status <> all ('{resigned,terminated}') then
    raise exception 'Somebody resigns or is terminated.' using errcode = '22023';
  end if;
  perform app.let_go(e.id, p_last_day, p_status);
end $$;

select app.offer('public.crewden_leave(uuid,date,text)', 'authenticated');

create or replace function app.follow_separation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or tg_op = 'UPDATE' and (new.last_working_date is null or new.employee_id is distinct from old.employee_id) then
    update public.crewden_employees set termination_date = null, leaves_as = null
    where id = old.employee_id and termination_date = old.last_working_date and employment_status <> all ('{terminated,resigned}');
  end if;
  if tg_op = 'DELETE' then return null; end if;
  if new.last_working_date is not null and new.employee_id is not null
    and (tg_op = 'INSERT' or (new.last_working_date, new.employee_id, new.separation_type)
      is distinct from (old.last_working_date, old.employee_id, old.separation_type)) then
    perform app.let_go(new.employee_id, new.last_working_date,
      case when new.separation_type = any ('{resignation,retirement,mutual}') then 'resigned' else 'terminated' end);
  end if;
  return null;
end $$;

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
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))))
  where p_workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

create or replace function app.follow_transfer() returns trigger language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  if tg_op = 'UPDATE' or tg_op = 'DELETE' and old.applied_at is null then
    delete from public.crewden_salaries
    where employee_id = old.employee_id and from_day = old.effective_date and salary = old.salary_after and reason = 'Transfer';
    update public.crewden_employees set salary = app.salary_on(id, current_date)
    where id = old.employee_id and salary is distinct from app.salary_on(id, current_date);
  end if;
  if tg_op = 'DELETE' then return null; end if;
  select * into e from public.crewden_employees where id = new.employee_id;
  if e.id is null then return null; end if;
  if new.salary_after > 0 then perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer'); end if;
  if new.effective_date <= current_date and new.applied_at is null then perform app.apply_transfer(new); end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
