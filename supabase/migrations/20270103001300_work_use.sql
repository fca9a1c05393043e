-- Whoever leaves in the middle of a pay period is paid until their last day.

alter table public.ledgra_employees add termination_date date;

create or replace function public.ledgra_hr_people(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
      'department', d.name, 'employment_type', h.employment_type, 'employment_status', h.employment_status,
      'hire_date', h.hire_date, 'termination_date', h.termination_date, 'salary', h.salary, 'notes', h.notes,
      'created_at', h.created_at, 'updated_at', h.updated_at
    ) order by h.first_name, h.last_name, h.id), '[]')
    from public.ledgra_companies c
    join public.crewden_employees h on h.workspace_id = c.workspace_id
    left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = c.workspace_id
    where c.id = p_company_id);
end $$;
