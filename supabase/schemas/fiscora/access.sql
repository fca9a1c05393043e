create or replace function app.finance_actions() returns text[] language sql immutable set search_path = '' as $$
  select '{view,edit,approve,post}'::text[]
$$;

-- The companies in which the caller has a capability; without one, those in which they may see anything.
create or replace function app.my_finance_companies(p_capability text default null) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(company_id), '{}') from app.my_finance_roles()
  where case
    when p_capability is not null then app.finance_role_allows(role, permissions, p_capability)
    else role is not null or exists (select from jsonb_each(permissions) p where jsonb_array_length(app.list(p.value)) > 0)
  end
$$;

-- The nearest of the three common roles, for a company's own roles too.
create or replace function public.ledgra_user_role(p_company_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(role, case
    when permissions is null then null
    when jsonb_path_exists(permissions, '$.*[*] ? (@ == "edit")') then 'ledgra_bookkeeper'
    else 'ledgra_viewer'
  end) from app.my_finance_roles() where company_id = p_company_id
$$;
select app.offer('public.ledgra_user_role(uuid)', 'authenticated');

create or replace function public.ledgra_my_capabilities(p_company_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(capability), '{}') from app.my_finance_roles() mine
  cross join lateral (
    select area || '.' || action as capability
    from unnest(app.finance_areas()) area, unnest(app.finance_actions()) action
    union all select 'admin'
  ) c
  where mine.company_id = p_company_id and app.finance_role_allows(mine.role, mine.permissions, c.capability)
$$;
select app.offer('public.ledgra_my_capabilities(uuid)', 'authenticated');

-- For functions that write past the row rules: refuses whoever lacks the capability.
create or replace function app.require_finance(p_company_id uuid, p_capability text) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not coalesce(p_company_id = any (app.my_finance_companies(p_capability)), false) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
end $$;

create or replace function app.check_finance_capability(p_capability text) returns text
language plpgsql immutable set search_path = '' as $$
begin
  if p_capability <> 'admin' and not (
    split_part(p_capability, '.', 1) = any (app.finance_areas())
    and split_part(p_capability, '.', 2) = any (app.finance_actions())
  ) then
    raise exception 'There is no finance capability "%".', p_capability;
  end if;
  return p_capability;
end $$;

-- The same for rows that belong to a company only through another one, such as the lines of a bill:
-- app.protect_finance_lines('public.ledgra_bill_lines', 'bill_id', 'public.ledgra_bills', 'purchases.view', 'purchases.edit').
create or replace function app.protect_finance_lines(
  p_table regclass, p_column text, p_parent regclass, p_read text, p_write text
) returns void language plpgsql set search_path = '' as $$
declare
  v_may constant text := format(
    'exists (select from %s parent where parent.id = %I.%I and parent.company_id = any ((select app.my_finance_companies(%%L))::uuid[]))',
    p_parent, (select relname from pg_class where oid = p_table), p_column);
  v_read constant text := format(v_may, app.check_finance_capability(p_read));
  v_write constant text := format(v_may, app.check_finance_capability(p_write));
begin
  perform app.protect_by(p_table, v_read, v_write);
end $$;

-- What people call a record: an invoice by its number, an account by its name.
create or replace function app.record_name(p_type text, p_record jsonb) returns text
language sql immutable set search_path = '' as $$
  select coalesce(p_record ->> 'name', p_record ->> (p_type || '_number'), p_record ->> 'account_name',
    p_record ->> 'run_number', p_record ->> 'email', p_record ->> 'description')
$$;

-- Rows added together, as by an import, are one entry.
create or replace function app.log_finance_added() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_finance(
    company_id, tg_argv[0], case when count(*) = 1 then min(added ->> 'id') end, 'created',
    case when count(*) = 1 then jsonb_strip_nulls(jsonb_build_object('name', min(app.record_name(tg_argv[0], added))))
      else jsonb_build_object('count', count(*)) end,
    tg_argv[1])
  from (
    select coalesce(r ->> 'company_id', r ->> 'id')::uuid as company_id, r as added
    from (select to_jsonb(rows) as r from rows) rows
  ) rows group by company_id;
  return null;
end $$;

-- The fields that changed, before and after.
create or replace function app.log_finance_changed() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old jsonb := to_jsonb(old);
  v_new jsonb := case when tg_op = 'UPDATE' then to_jsonb(new) end;
  v_company constant uuid := coalesce(v_old ->> 'company_id', v_old ->> 'id');
  v_id constant text := v_old ->> 'id';
  v_untold constant text[] := tg_argv[2]::text[] || '{created_at,updated_at}'::text[];
  v_changes jsonb;
begin
  if tg_op = 'DELETE' then
    v_changes := jsonb_build_object('before', jsonb_strip_nulls(v_old - v_untold));
  else
    select jsonb_build_object('before', jsonb_object_agg(key, v_old -> key), 'after', jsonb_object_agg(key, value))
    into v_changes from jsonb_each(v_new - v_untold) where value is distinct from v_old -> key having count(*) > 0;
    if v_changes is null then return null; end if;
  end if;
  v_changes := v_changes || jsonb_strip_nulls(jsonb_build_object('name', app.record_name(tg_argv[0], v_old)));
  perform app.log_finance(
    v_company, tg_argv[0], v_id, case tg_op when 'DELETE' then 'deleted' else 'updated' end, v_changes, tg_argv[1]);
  return null;
end $$;

-- From here on every change of a table leaves an entry, whoever makes it:
-- app.audit_finance('public.ledgra_bills', 'bill'). p_untold names columns that the log leaves out.
create or replace function app.audit_finance(
  p_table regclass, p_entity_type text, p_area text default 'accounting', p_untold text[] default '{}'
) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create trigger log_added after insert on %s referencing new table as rows
    for each statement execute function app.log_finance_added(%L, %L)', p_table, p_entity_type, p_area);
  execute format('create trigger log_changed after update or delete on %s
    for each row execute function app.log_finance_changed(%L, %L, %L)', p_table, p_entity_type, p_area, p_untold);
end $$;

-- Making an archive anew changes no record but is to be kept. What the log says of it is the database's to write.
create or replace function public.ledgra_log_alert(p_company_id uuid, p_entity_id text, p_action text, p_changes jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare
  v_attempts constant int := (select auto_heal_attempts from public.ledgra_archive_alerts where id::text = p_entity_id and company_id = p_company_id);
begin
  perform app.require_finance(p_company_id, 'banking.edit');
  if v_attempts is null or p_action <> 'archive_alert.force_heal' then
    raise exception 'There is nothing of this kind to note.' using errcode = '22023';
  end if;
  perform app.log_finance(p_company_id, 'archive_alert', p_entity_id, p_action, jsonb_build_object('previous_attempts', v_attempts));
end $$;
select app.offer('public.ledgra_log_alert(uuid,text,text,jsonb)', 'authenticated');

-- Whatever someone does in a company, they choose among its accounts, tax rates and open days.
create or replace function app.show_to_finance(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy read_in_company on %s for select to authenticated
    using (company_id = any ((select app.my_finance_companies())::uuid[]))', p_table);
end $$;

create or replace function app.readable(p_key text) returns text language sql immutable set search_path = '' as $$
  select upper(left(p_key, 1)) || replace(substr(p_key, 2), '_', ' ')
$$;

-- Which account takes the other side. src/lib/stock/adjustments.ts says the same for plans.
create or replace function app.adjustment_role(p_reason text, p_quantity numeric) returns text language sql immutable set search_path = '' as $$
  select case
    when p_reason = 'revaluation' then 'revaluation'
    when p_reason = 'found_stock' or p_quantity > 0 then 'gain'
    when p_reason in ('damage', 'expired', 'write_off') then 'write_off'
    else 'shrinkage' end
$$;

-- Which area an event belongs to.
create or replace function app.area_of_event(p_event text) returns text language sql immutable set search_path = '' as $$
  select case split_part(p_event, '.', 1)
    when 'invoice' then 'sales' when 'payment' then 'sales' when 'bill' then 'purchases' when 'approval' then 'purchases'
    when 'low_stock' then 'purchases' when 'reconciliation' then 'banking' when 'payroll' then 'payroll' when 'report' then 'reports'
    else 'accounting' end
$$;

-- Due work reads reports for people whose right it has asked for.
create or replace function app.require_reports(p_company_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if auth.role() is distinct from 'service_role'
    and not p_company_id = any (app.my_finance_companies('reports.view') || app.my_finance_companies('accounting.view'))
  then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
end $$;

-- The workspaces in which the caller may see ('payroll.view') or change ('payroll.edit') the pay that HR keeps.
create or replace function app.my_pay_workspaces(p_capability text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(c.workspace_id), '{}') || (
    -- Whom an admin appointed to pay in HR.
    select coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
    where user_id = auth.uid() and sees_pay and workspace_id = any (app.my_workspaces()))
  from app.my_finance_roles() mine
  join public.ledgra_members m on m.company_id = mine.company_id and m.user_id = auth.uid() and m.is_vouched
  join public.ledgra_companies c on c.id = mine.company_id
  where app.finance_role_allows(mine.role, mine.permissions, p_capability)
$$;

create or replace function app.see_off_member() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.keep_names(old.user_id, old.workspace_id);
  perform app.hand_in_hours(old.user_id, old.workspace_id);
  return old;
end $$;

-- An account's places in workspaces end after its profile, so its name is kept before either goes.
create or replace function app.see_off_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.keep_names(old.id);
  perform app.hand_in_hours(old.id);
  return old;
end $$;

-- Papers lie in the application's own folder, which closes when it is handed in. One that lay elsewhere could
-- be exchanged after the decision.
create or replace function app.are_papers_of(p_id uuid, p_papers jsonb) returns boolean language sql immutable set search_path = '' as $$
  select not exists (
    select from jsonb_array_elements(p_papers) paper
    where not coalesce(starts_with(paper ->> 'key', 'loans/' || p_id || '/'), false))
$$;

-- Records of a finance company, as in app.protect_finance('public.ledgra_bills', 'purchases.view', 'purchases.edit').
create or replace function app.protect_finance(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
declare
  v_may constant text := 'company_id = any ((select app.my_finance_companies(%L))::uuid[])';
  v_read constant text := format(v_may, app.check_finance_capability(p_read));
  v_write constant text := format(v_may, app.check_finance_capability(p_write));
begin
  perform app.protect_by(p_table, v_read, v_write);
  perform app.keep_amounts_finite(p_table);
  perform app.keep_days_of_our_time(p_table);
end $$;
