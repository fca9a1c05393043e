-- Which of a workspace's companies pays somebody: the one that did last, else the one that keeps their details, else the first.
create or replace function app.paying_company(e public.crewden_employees) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select l.company_id from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id
      join public.ledgra_companies c on c.id = r.company_id and c.workspace_id = e.workspace_id
      where l.employee_id = 'hr-' || e.id order by r.pay_period_end desc, r.id limit 1),
    (select company_id from public.ledgra_employees where crewden_id = e.id order by created_at, id limit 1),
    (select id from public.ledgra_companies where workspace_id = e.workspace_id order by created_at, id limit 1))
$$;

-- The same for the page, which puts a receipt into that company's folder.
create or replace function public.crewden_paying_company(p_employee_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select app.paying_company(e) from public.crewden_employees e
  where id = p_employee_id and (id = any (app.my_people()) or workspace_id = any (app.my_hr_workspaces()))
$$;
select app.offer('public.crewden_paying_company(uuid)', 'authenticated');

-- Hands in what somebody paid for the company: everyone their own, HR what others did. It is an expense in the books, which finance
-- approves and pays back there.
create or replace function public.crewden_claim_expense(p_employee_id uuid, p_claim jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  e public.crewden_employees;
  v_company uuid;
begin
  select * into e from public.crewden_employees where id = p_employee_id;
  if not coalesce(e.id = any (app.my_people()) or e.workspace_id = any (app.my_hr_workspaces()), false) then
    raise exception 'You hand in what you paid yourself. HR does it for others.' using errcode = '42501';
  elsif e.account_id is null then
    raise exception '% has no account yet. Invite them first, so that they can be paid back.', e.first_name using errcode = 'PT409';
  end if;
  v_company := app.paying_company(e);
  if v_company is null then raise exception 'Finance keeps no books here yet.' using errcode = 'PT409'; end if;
  perform app.require_keys(p_claim, '{new_id,date,amount,currency,description,notes,claim_category,receipt_url}');
  return (app.save_expense(v_company, p_claim || '{"payment_source": "personal_card"}', true, e.account_id)).id;
end $$;
select app.offer('public.crewden_claim_expense(uuid,jsonb)', 'authenticated');

-- Of two records with one account there is none: each account has one person.
create or replace function app.person_with(p_workspace_id uuid, p_account_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select id from public.crewden_employees where workspace_id = p_workspace_id and account_id = p_account_id
$$;
