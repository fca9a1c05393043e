-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.company_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select currency from (
    select 1 as place, base_currency as currency, created_at, id from public.ledgra_companies
    where workspace_id = p_workspace_id and settings -> 'demo' is null
    union all
    select 2, s.settings ->> 'currency', c.created_at, c.id from public.sharewick_companies c
    join public.sharewick_settings s on s.company_id = c.id
    where c.workspace_id = p_workspace_id and s.settings -> 'demo' is null
  ) known
  where currency ~ '^[A-Z]{3}$' order by place, created_at, id limit 1
$$;

create or replace function public.company_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select app.company_currency(p_workspace_id) where p_workspace_id = any (app.my_workspaces())
$$;

select app.offer('public.company_currency(uuid)', 'authenticated');

create or replace function app.dealwright_take_currency(p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.dealwright_settings (workspace_id, key, value)
  select p_workspace_id, 'currency', to_jsonb(currency) from app.company_currency(p_workspace_id) currency
  where currency is not null and not exists (select from public.dealwright_deals where workspace_id = p_workspace_id)
  on conflict (workspace_id, key) do nothing
$$;

create or replace function app.dealwright_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select value #>> '{}' from public.dealwright_settings
    where workspace_id = p_workspace_id and key = 'currency' and value #>> '{}' ~ '^[A-Z]{3}$'),
    case when not exists (select from public.dealwright_deals where workspace_id = p_workspace_id) then app.company_currency(p_workspace_id) end,
    'USD')
$$;

create or replace function app.follow_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_agreement constant public.inkseal_documents := coalesce(new, old);
  -- Nothing where it was withdrawn, deleted or too late: then the document is as far as its approvals again.
  v_status constant text := case tg_op when 'UPDATE' then app.status_by_agreement(new.status) end;
  v_document record;
begin
  for v_document in
    select id, status, coalesce(v_status, app.approved_status(id, content_revision), 'draft') as now
    from public.scrivana_documents
    where agreement_id = v_agreement.id and case when v_status is null then status = 'sent' else status <> v_status end
      and exists (select from public.workspaces where id = v_agreement.workspace_id) for update
  loop
    update public.scrivana_documents set status = v_document.now where id = v_document.id;
    if v_document.now in ('completed', 'declined') then
      perform app.log_document(v_document.id, case v_document.now when 'completed' then 'signed_by_all' else 'signature_declined' end);
    else
      perform app.log_document(v_document.id, 'status_changed',
        jsonb_build_object('from', v_document.status, 'to', v_document.now), coalesce(auth.uid(), v_agreement.created_by));
    end if;
  end loop;
  return v_agreement;
end $$;

create or replace function app.pactora_follow_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_agreement constant public.inkseal_documents := coalesce(new, old);
  -- An agreement that is deleted asks nobody any more.
  v_status constant text := case tg_op when 'DELETE' then 'voided' else new.status end;
  v public.pactora_contracts;
  v_today date;
begin
  select * into v from public.pactora_contracts
  where agreement_id = v_agreement.id and exists (select from public.workspaces where id = v_agreement.workspace_id) for no key update;
  if v.id is null then return v_agreement; end if;
  v_today := app.workspace_day(v.workspace_id);
  if v_status = any ('{sent,pending,in_progress}') then
    update public.pactora_contracts set status = 'pending_signature' where id = v.id and status <> 'pending_signature';
  elsif v_status = 'completed' then
    update public.pactora_contracts set execution_date = v_today, effective_date = coalesce(effective_date, v_today),
      status = case when coalesce(effective_date, v_today) <= v_today then 'active' else 'signed' end
    where id = v.id;
  elsif v.status = 'pending_signature' then
    -- Declined, withdrawn or too late: it can be changed and sent again, and everybody signs anew.
    update public.pactora_parties set signing_status = 'pending', viewed_at = null, signed_at = null where contract_id = v.id;
    update public.pactora_contracts set status = case when app.pactora_missing_approval(v) is null then 'approved' else 'draft' end where id = v.id;
  end if;
  return v_agreement;
end $$;

create or replace function app.keep_holder_on_record() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A company that is being deleted takes its holders along.
  if exists (select from public.sharewick_companies where id = old.company_id) and exists (
    select from public.sharewick_transactions where company_id = old.company_id
      and old.id in (shareholder_id, from_shareholder_id, to_shareholder_id)
  ) then
    raise exception '% stands in the ledger. Archive them instead.', old.name using errcode = '23503';
  elsif exists (select from public.sharewick_companies where id = old.company_id) and exists (
    -- HR ends the vesting of whoever leaves by way of their holder: without one it would go on.
    select from public.sharewick_option_grants where company_id = old.company_id and shareholder_id = old.id
      and archived_at is null and status <> all ('{cancelled,canceled,declined,expired}')
  ) then
    raise exception '% holds options. Archive them instead.', old.name using errcode = '23503';
  end if;
  return old;
end $$;

create or replace function public.wardel_figures(p_zone text) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone p_zone)::date;
begin
  perform app.require_super_admin();
  return jsonb_build_object(
    'totalUsers', (select count(*) from public.profiles),
    'totalPages', (select count(*) from public.pages where deleted_at is null),
    'totalWorkspaces', (select count(*) from public.workspaces),
    'totalDocuments', (select count(*) from public.scrivana_documents),
    'totalSheets', (select count(*) from public.databases d join public.pages p on p.id = d.page_id where p.deleted_at is null),
    'totalBookings', (select count(*) from public.bookings),
    'signUps', (
      select jsonb_agg(jsonb_build_object('day', d::date, 'count', coalesce(p.count, 0)) order by d)
      from generate_series(v_today - 6, v_today, interval '1 day') d
      left join (
        select (created_at at time zone p_zone)::date as day, count(*) from public.profiles
        where created_at > now() - interval '8 days' group by 1
      ) p on p.day = d::date),
    'recentUsers', (
      select coalesce(jsonb_agg(to_jsonb(p)), '[]') from (
        select user_id, display_name, avatar_url, created_at from public.profiles order by created_at desc, user_id limit 10
      ) p)
  );
end $$;

select app.offer('public.wardel_figures(text)', 'authenticated');

create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workstep_today(p_workspace_id);
  v_present constant uuid[] := array(select user_id from public.workspace_members where workspace_id = p_workspace_id and role <> 'guest');
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  perform app.workstep_end_timer(r.user_id, r.workspace_id)
  from public.workstep_timers r join public.workstep_tasks t on t.id = r.task_id
  where t.workspace_id = p_workspace_id and t.deleted_at < now() - interval '1 day';
  delete from public.workstep_tasks where workspace_id = p_workspace_id and deleted_at < now() - interval '1 day';

  perform app.notify(tasks, 'due', array[responsible], jsonb_build_object(
    'notice', case today when 0 then '1 task is overdue' else '1 task is due today' end,
    'notices', case when today = 0 then late || ' tasks are overdue' when today = 1 then '1 task is due today' else today || ' tasks are due today' end,
    'place', case when today + late > 1 then 'my-tasks' end))
  from (
    select responsible, count(*) filter (where t.due_date = v_today) as today, count(*) filter (where t.due_date < v_today) as late,
      array_agg(t order by t.due_date desc, t.id) as tasks
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
    -- What somebody left behind, whoever gave it to them hears of.
    cross join lateral (select case when t.assignee_id = any (v_present) then t.assignee_id
      else app.first_here(p_workspace_id, t.created_by, p.created_by) end as responsible) r
    where t.workspace_id = p_workspace_id and not t.is_completed and t.deleted_at is null and t.due_date <= v_today and t.assignee_id is not null
    group by responsible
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

create trigger let_go_of_contract before delete on public.inkseal_documents for each row
  when (old.status in ('sent', 'pending', 'in_progress')) execute function app.pactora_follow_agreement();
create trigger let_go_of_document before delete on public.inkseal_documents for each row
  when (old.status in ('sent', 'pending', 'in_progress')) execute function app.follow_agreement();
create trigger guard_delete before delete on public.pactora_contracts for each row
  when (current_user = 'authenticated' and old.status = 'pending_signature') execute function app.pactora_guard_terms();

-- Contracts that waited for signatures under an agreement that is gone.
update public.pactora_contracts c set status = case when app.pactora_missing_approval(c) is null then 'approved' else 'draft' end
where status = 'pending_signature' and agreement_id is null;
