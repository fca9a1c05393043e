-- The workspaces in whose HR the caller works. Admins appoint the others, and are among them.
create or replace function app.my_hr_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
  where user_id = auth.uid() and workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

-- Where the caller takes people in, with their invitation, their contract and their pay: admins, and those in HR who were
-- appointed to look after pay.
create or replace function app.my_hiring_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
  where user_id = auth.uid() and sees_pay and workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

-- Whoever is appointed to grievances, injuries and health. Being an admin is not enough.
create or replace function app.my_case_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
  where user_id = auth.uid() and handles_cases and workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

-- A place in HR ends with the membership, and doesn't come back with it: whoever is made a member again is appointed anew.
create or replace function app.end_hr_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.crewden_roles where workspace_id = new.workspace_id and user_id = new.user_id;
  return null;
end $$;

-- The workspaces whose people the caller belongs to: as a member, or as a guest whose account was tied to the record of
-- somebody who works there. Such a guest has HR as every employee has it, and nothing else.
create or replace function app.my_workplaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_workspaces() || array(
    select e.workspace_id from public.crewden_employees e
    join public.workspace_members m on m.workspace_id = e.workspace_id and m.user_id = e.account_id and m.role = 'guest'
    where e.account_id = auth.uid() and e.employment_status <> all ('{terminated,resigned}'))
$$;

-- The caller's own records: those that are tied to their account. An address proves nobody: colleagues type it.
create or replace function app.my_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.crewden_employees
  where account_id = auth.uid() and workspace_id = any ((select app.my_workplaces())::uuid[])
$$;

-- The same, and the record of a guest who worked there: their payslips and papers stay theirs to read, and nothing else.
create or replace function app.my_paper_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_people() || array(
    select e.id from public.crewden_employees e
    join public.workspace_members m on m.workspace_id = e.workspace_id and m.user_id = e.account_id and m.role = 'guest'
    where e.account_id = auth.uid() and e.employment_status = any ('{terminated,resigned}'))
$$;

-- Of one's own, the ones on which others decide: nobody approves their own loan or reads the notes on themselves.
-- Whoever runs a company alone has nobody who could. An address counts here even unproven, and so do those that the account had
-- before: they take rights, and give none.
create or replace function app.my_judged_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(e.id), '{}') from public.crewden_employees e
  -- Guests among them: the accountant of one company's books may work here, too.
  where e.workspace_id = any ((select app.my_workspaces('guest'))::uuid[])
    and (e.account_id = auth.uid() or e.account_id is null and lower(trim(e.email)) = any (
      array(select app.my_email() union all select email from app.former_addresses where user_id = auth.uid()))) and exists (
    select from public.workspace_members m
    where m.workspace_id = e.workspace_id and m.user_id <> auth.uid() and (app.role_rank(m.role) >= 3
      or exists (select from public.crewden_roles r where r.workspace_id = m.workspace_id and r.user_id = m.user_id)))
$$;

create or replace function app.keep_former_address() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.former_addresses (user_id, email) values (old.id, lower(old.email)) on conflict do nothing;
  return null;
end $$;

-- Whoever reads the list of people with all who left: HR, payroll, and equity, which ties them to their shares.
create or replace function app.my_staff_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_hr_workspaces() || app.my_pay_workspaces('payroll.view') || coalesce(array_agg(workspace_id), '{}')
  from public.sharewick_companies where id = any ((select app.my_companies('people', true))::uuid[])
$$;

-- The finance companies whose pay HR was appointed to.
create or replace function app.my_hr_pay_companies() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.ledgra_companies c join public.crewden_roles r on r.workspace_id = c.workspace_id
  where r.user_id = auth.uid() and r.sees_pay and r.workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

-- Where the caller may approve a pay run and pay it.
create or replace function app.my_paying_companies() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_hr_pay_companies() || array(
    select unnest(app.my_finance_companies('payroll.approve')) intersect select unnest(app.my_finance_companies('payroll.post')))
$$;

-- What the page may offer this person.
create or replace function public.crewden_me(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'person_ids', (select coalesce(jsonb_agg(id order by employment_status = any ('{terminated,resigned}'), created_at desc), '[]')
      from public.crewden_employees where id = any ((select app.my_paper_people())::uuid[]) and workspace_id = p_workspace_id),
    'has_left', p_workspace_id <> all (app.my_workplaces()),
    'judged', to_jsonb(app.my_judged_people()),
    'is_hr', p_workspace_id = any (app.my_hr_workspaces()),
    'handles_cases', p_workspace_id = any (app.my_case_workspaces()),
    'sees_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.view')),
    'edits_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.edit')),
    'currency', app.people_currency(p_workspace_id),
    'pay_currency', app.home_currency(p_workspace_id),
    'own_currency', (select app.pay_currency(id) from public.crewden_employees where workspace_id = p_workspace_id and account_id = auth.uid()),
    'company_country', (select address ->> 'country' from public.ledgra_companies where workspace_id = p_workspace_id order by created_at, id limit 1),
    'has_finance', exists (select from public.ledgra_companies where workspace_id = p_workspace_id),
    -- Where finance itself is closed to somebody, no button leads there.
    'runs_payroll', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('payroll.edit'))),
    'pays_in', to_jsonb(app.my_paying_companies()),
    -- Everyone who works here hands in what they paid; finance itself opens to few.
    'claims_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id)
      and (p_workspace_id = any (app.my_hr_workspaces()) or exists (select from public.crewden_employees where workspace_id = p_workspace_id and id = any (app.my_people()))),
    'opens_expenses', exists (select from public.ledgra_companies where workspace_id = p_workspace_id and id = any (app.my_finance_companies('expenses.edit'))),
    'hires', p_workspace_id = any (app.my_hiring_workspaces()),
    'acknowledged', (select coalesce(jsonb_agg(record_id), '[]') from public.crewden_acknowledgments
      where workspace_id = p_workspace_id and employee_id = any (app.my_people())))
  where p_workspace_id = any (app.my_workplaces())
    or exists (select from public.crewden_employees where workspace_id = p_workspace_id and id = any ((select app.my_paper_people())::uuid[]))
$$;
select app.offer('public.crewden_me(uuid)', 'authenticated');

-- Whose pay runs these are, also for HR that has no place in the finance company itself.
create or replace function app.workspace_of_company(p_company_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select workspace_id from public.ledgra_companies where id = p_company_id
$$;

create or replace function app.people_currency(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce((select base_currency from public.ledgra_companies where workspace_id = p_workspace_id order by created_at, id limit 1), 'USD')
$$;

-- ---------------------------------------------------------------- what the core asks

-- HR is open to guests who work here or have worked here.
create or replace function app.crewden_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from public.crewden_employees
    where workspace_id = (p_about ->> 'workspace_id')::uuid and id = any ((select app.my_paper_people())::uuid[])))
$$;

-- Whoever worked here and has left keeps their payslips and papers.
create or replace function app.crewden_keeps_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from public.workspace_members m
    join public.crewden_employees e on e.workspace_id = m.workspace_id and e.account_id = m.user_id
    where m.workspace_id = (p_about ->> 'workspace_id')::uuid and m.user_id = (p_about ->> 'user_id')::uuid
      and m.role <> 'guest' and e.employment_status = any ('{terminated,resigned}')))
$$;
