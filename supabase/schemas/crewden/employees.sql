-- Someone who joins may deserve a grant; the options of someone who leaves have a last day.
create or replace function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves boolean := new.employment_status = any (v_gone);
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  if tg_op = 'INSERT' and v_leaves then return new; end if;
  if tg_op = 'UPDATE' and (not v_leaves or old.employment_status = any (v_gone)) then return new; end if;

  -- A link may name any id; only holders of the same workspace are told about.
  select h.* into v_holder from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  where h.id = new.sharewick_shareholder_id and c.workspace_id = new.workspace_id;
  -- Without a link the company is only clear where the workspace has just one.
  select coalesce(v_holder.company_id, case when count(*) = 1 then (array_agg(c.id))[1] end) into v_company
  from public.sharewick_companies c where c.workspace_id = new.workspace_id;

  insert into public.sharewick_crewden_sync_events (
    workspace_id, company_id, event_type, shareholder_id, employee_id, payload)
  values (
    new.workspace_id, v_company, case when v_leaves then 'termination_pte' else 'new_hire' end, v_holder.id, new.id,
    jsonb_build_object(
      'employee_name', new.first_name || ' ' || new.last_name,
      'job_title', new.job_title,
      'email', new.email,
      'hire_date', new.hire_date,
      'termination_date', case when v_leaves then coalesce(new.termination_date, current_date) end,
      'employment_status', new.employment_status,
      'shareholder_name', v_holder.name
    )
  );
  return new;
end $$;

-- Most people who join hold no shares yet. Once they are linked, their open events know it.
create or replace function app.link_people_events() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_crewden_sync_events e set
    shareholder_id = h.id,
    company_id = coalesce(h.company_id, e.company_id),
    payload = e.payload || jsonb_build_object('shareholder_name', h.name)
  from (select new.sharewick_shareholder_id as id) l
  left join (public.sharewick_shareholders h
    join public.sharewick_companies c on c.id = h.company_id and c.workspace_id = new.workspace_id) on h.id = l.id
  where e.employee_id = new.id and e.status = 'pending';
  return new;
end $$;

create or replace function app.guard_pay_of_hr() returns trigger language plpgsql set search_path = '' as $$
declare
  v_before constant numeric := case tg_op when 'UPDATE' then old.salary end;
  v_is_renamed constant boolean := tg_op = 'UPDATE' and new.email is distinct from old.email;
begin
  if new.salary is distinct from v_before and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501';
  -- Nobody can write over what they can't read.
  elsif tg_op = 'UPDATE' and new.notes is distinct from old.notes and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Your role doesn''t allow you to change the notes on people.' using errcode = '42501';
  -- Accounts belong to addresses: under a colleague's, someone would pass for them.
  elsif v_is_renamed and app.is_on_payroll(new.id) and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Payroll knows % by this address. Ask whoever looks after pay to change it.', new.first_name using errcode = '42501';
  end if;
  return new;
end $$;
