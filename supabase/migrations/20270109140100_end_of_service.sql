-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves constant boolean := new.employment_status = any (v_gone) or new.leaves_as is not null;
  v_left constant boolean := tg_op = 'UPDATE' and (old.employment_status = any (v_gone) or old.leaves_as is not null);
  v_last_day constant date := case when v_leaves then coalesce(new.termination_date, app.people_day(new.workspace_id)) end;
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  if tg_op = 'UPDATE' and old.sharewick_shareholder_id is distinct from new.sharewick_shareholder_id then
    -- Somebody else's, as it turns out: it vests on.
    update public.sharewick_option_grants set termination_date = null, hr_last_day = null
    where shareholder_id = old.sharewick_shareholder_id and termination_date = hr_last_day
      and company_id in (select id from public.sharewick_companies where workspace_id = new.workspace_id)
      and app.service_ends(shareholder_id, grant_date) is null;
  end if;
  -- Each grant looks up its last day anew. Most people hold nothing.
  if new.sharewick_shareholder_id is not null then
    update public.sharewick_option_grants g set shareholder_id = g.shareholder_id
    from public.sharewick_shareholders h, public.sharewick_companies c
    where h.id = g.shareholder_id and c.id = g.company_id and c.workspace_id = new.workspace_id and g.archived_at is null
      and (h.id = new.sharewick_shareholder_id or lower(trim(h.email)) = (
        select lower(trim(email)) from public.sharewick_shareholders where id = new.sharewick_shareholder_id and trim(email) <> ''))
      and app.service_ends(h.id, g.grant_date) is distinct from coalesce(g.hr_last_day, 'infinity');
  end if;
  if v_leaves and v_left then
    update public.sharewick_crewden_sync_events set payload = payload || jsonb_build_object('termination_date', v_last_day)
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    return new;
  elsif tg_op = 'INSERT' and (v_leaves or new.hire_date < current_date - 90) then
    -- Whoever has been here for years is no news.
    return new;
  elsif tg_op = 'UPDATE' and not v_leaves and not v_left then
    return new;
  elsif v_left then
    -- They stay after all, or are back.
    update public.sharewick_crewden_sync_events set status = 'dismissed', resolved_at = now()
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    if old.employment_status <> all (v_gone) or new.hire_date is not distinct from old.hire_date then return new; end if;
  end if;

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
      'termination_date', v_last_day,
      'employment_status', new.employment_status,
      'shareholder_name', v_holder.name
    )
  );
  return new;
end $$;

create or replace function app.date_reversal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.created_at := coalesce((select created_at from public.sharewick_transactions
    where id = new.reversed_transaction_id and company_id = new.company_id), new.created_at);
  return new;
end $$;

create or replace function app.service_ends(p_holder_id uuid, p_grant_date date) returns date
language sql stable security definer set search_path = '' as $$
  select coalesce(app.last_day_here(e.id, p_grant_date),
    case when e.employment_status in ('terminated', 'resigned') and e.termination_date is null then app.people_day(e.workspace_id) end,
    'infinity')
  from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  join public.crewden_employees e on e.workspace_id = c.workspace_id
  join public.sharewick_shareholders l on l.id = e.sharewick_shareholder_id
  join public.sharewick_companies lc on lc.id = l.company_id and lc.workspace_id = c.workspace_id
  where h.id = p_holder_id and (l.id = h.id or trim(l.email) <> '' and lower(trim(l.email)) = lower(trim(h.email)))
  order by l.id = h.id desc, e.id limit 1
$$;

create or replace function app.end_with_service() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_known constant date := app.service_ends(new.shareholder_id, new.grant_date);
  v_last_day constant date := nullif(v_known, 'infinity');
begin
  -- A copy from elsewhere has days that nobody here has entered.
  if tg_op = 'INSERT' then new.hr_last_day := null; end if;
  if v_known is null then return new; end if;
  if new.termination_date is not distinct from new.hr_last_day or new.termination_date = v_last_day then
    new.termination_date := v_last_day;
    new.hr_last_day := v_last_day;
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger date_reversal before insert on public.sharewick_transactions for each row
  when (new.reversed_transaction_id is not null) execute function app.date_reversal();
