-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.paying_company(e public.crewden_employees) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select l.company_id from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id
      join public.ledgra_companies c on c.id = r.company_id and c.workspace_id = e.workspace_id
      where l.employee_id = 'hr-' || e.id order by r.pay_period_end desc, r.id limit 1),
    (select company_id from public.ledgra_employees where crewden_id = e.id order by created_at, id limit 1),
    (select id from public.ledgra_companies where workspace_id = e.workspace_id order by created_at, id limit 1))
$$;

create or replace function app.write_pay_lines(r public.ledgra_pay_runs, p_lines jsonb, p_after int default 0) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_line record;
  v_own constant text[] := '{id,company_id,pay_run_id,position}';
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ' order by attnum) from pg_attribute
    where attrelid = 'public.ledgra_pay_run_lines'::regclass and attnum > 0 and not attisdropped
      and attname <> all (v_own) and p_lines -> 0 ? attname::text);
begin
  if v_columns is null then return; end if;
  if app.workspace_of_company(r.company_id) <> all (app.my_pay_workspaces('payroll.edit')) and exists (
    select from jsonb_array_elements(p_lines) line cross join lower(trim(line ->> 'employee_id')) id
    left join app.people_of_hr(r.company_id) k on k.employee_id = id where coalesce(k.person, id) like 'hr-%') then
    raise exception 'People of HR are paid by those who see what they earn.' using errcode = '42501';
  end if;
  -- What was agreed with people of another workspace would count as paid there, and their claims would go to this company.
  if exists (
    select from jsonb_array_elements(p_lines) line
    join public.crewden_employees h on h.id = app.as_id(substr(lower(trim(line ->> 'employee_id')), 4))
    where h.workspace_id <> app.workspace_of_company(r.company_id))
  then
    raise exception 'Some of these people work elsewhere.' using errcode = '42501';
  end if;
  begin
    -- Lines that don't all say the same of their people are written as each of them says.
    if exists (select from jsonb_array_elements(p_lines) line where line - v_own - string_to_array(v_columns, ', ') <> '{}') then
      raise integrity_constraint_violation;
    end if;
    -- New rows always: an id could be that of another company's line.
    execute format('insert into public.ledgra_pay_run_lines (company_id, pay_run_id, position, %1$s)
      select $1, $2, $4 + ordinality, %1$s from rows from (jsonb_populate_recordset(null::public.ledgra_pay_run_lines, $3)) with ordinality', v_columns)
    using r.company_id, r.id, p_lines, p_after;
  exception when integrity_constraint_violation then
    for v_line in select line, n from jsonb_array_elements(p_lines) with ordinality l (line, n) loop
      perform app.write_pay_line(r, v_line.line - 'id', p_after + v_line.n::int);
    end loop;
  end;
end $$;
set check_function_bodies = on;
-- End of the functions.
