-- Whoever sets up a company runs its books.
create or replace function app.join_own_finance_company() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.ledgra_members (company_id, email, role, created_by)
  select new.id, lower(u.email), 'ledgra_admin', new.created_by from auth.users u where u.id = new.created_by;
  return null;
end $$;

-- What is deleted along with its company is no change of the books.
create or replace function app.has_finance_company(p_company_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.ledgra_companies where id = p_company_id)
$$;

-- Whether the caller may post into a closed period: where the company's policy is "soft", for the roles
-- it names. Beside the common ones these are the company's own, by their names.
create or replace function public.ledgra_may_override_lock(p_company_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select app.setting('fiscora', c.settings, 'accounting_policy', 'period_lock_strength') = 'soft'
      and app.list(app.setting('fiscora', c.settings, 'accounting_policy', 'period_lock_override_roles')::jsonb) ?| array_remove(array[
        case when w.role = 'owner' then 'owner' end,
        case when mine.role = 'ledgra_admin' then 'admin' end,
        lower(trim(own.name))], null)
    from app.my_finance_roles() mine
    join public.ledgra_companies c on c.id = mine.company_id
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id = auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = auth.uid()
    left join public.ledgra_roles own on own.id = m.role_id
    where c.id = p_company_id
  ), false)
$$;
select app.offer('public.ledgra_may_override_lock(uuid)', 'authenticated');

create or replace function public.ledgra_set_coa_lock(p_company_id uuid, p_locked boolean, p_reason text)
returns public.ledgra_company_locks language plpgsql security definer set search_path = '' as $$
declare v_lock public.ledgra_company_locks;
begin
  perform app.require_finance(p_company_id, 'admin');
  if coalesce(trim(p_reason), '') = '' then
    raise exception 'A reason is required' using errcode = '23514';
  end if;
  perform app.lock_books(p_company_id);
  insert into public.ledgra_company_locks (company_id, coa_locked, locked_by, reason)
  values (p_company_id, p_locked, auth.uid(), trim(p_reason))
  on conflict (company_id) do update
    set coa_locked = excluded.coa_locked, locked_by = excluded.locked_by, locked_at = now(), reason = excluded.reason
  returning * into v_lock;
  perform app.log_finance(p_company_id, 'chart_of_accounts', p_company_id::text,
    case when p_locked then 'locked' else 'unlocked' end, jsonb_build_object('reason', v_lock.reason));
  return v_lock;
end $$;
select app.offer('public.ledgra_set_coa_lock(uuid,boolean,text)', 'authenticated');

-- Every posted amount is in the company's currency, so it can't become another one.
create or replace function app.keep_base_currency() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.ledgra_monthly_sums where company_id = new.id) then
    raise exception 'The books are kept in %. A company with posted entries keeps its currency.', old.base_currency
      using errcode = '23514';
  end if;
  return new;
end $$;

-- Makes a table one of a company's: app.tie_finance('public.ledgra_bills', '{"contact_id": "ledgra_contacts"}').
create or replace function app.tie_finance(p_table regclass, p_links jsonb default '{}') returns void
language plpgsql set search_path = '' as $$
declare v_name constant text := (select relname from pg_class where oid = p_table);
begin
  execute format('alter table %s add unique (id, company_id),
    add constraint %I foreign key (company_id) references public.ledgra_companies (id) on delete cascade',
    p_table, v_name || '_company_id_fkey');
  if exists (select from pg_attribute where attrelid = p_table and attname = 'created_by') then
    execute format('alter table %s add constraint %I foreign key (created_by) references auth.users (id) on delete set null',
      p_table, v_name || '_created_by_fkey');
  end if;
  if exists (select from pg_attribute where attrelid = p_table and attname = 'updated_at') then
    perform app.touches(p_table);
    execute format('create index on %s (company_id, created_at desc, id)', p_table);
  end if;
  perform app.link_finance(p_table, p_links);
end $$;

-- Deleting a company takes its books along, so its name has to be typed.
create or replace function public.ledgra_delete_company(p_company_id uuid, p_name text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'admin');
  perform app.lock_books(p_company_id);
  if not exists (select from public.ledgra_companies where id = p_company_id and trim(name) = trim(p_name)) then
    raise exception 'Type the company''s name as it is written to delete it.' using errcode = '22023';
  end if;
  update public.sharewick_companies
  set ledgra_company_id = null, ledgra_sbc_expense_account_id = null, ledgra_apic_account_id = null
  where ledgra_company_id = p_company_id;
  delete from public.ledgra_companies where id = p_company_id;
end $$;
select app.offer('public.ledgra_delete_company(uuid,text)', 'authenticated');

-- Puts whole objects under their keys and leaves the others alone, so that two panels saved at once both
-- keep theirs. A key whose value is null goes.
create or replace function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant uuid := app.posting_account(p_company_id, 'inventory');
  v_settings constant jsonb := (select settings from public.ledgra_companies where id = p_company_id);
  v_company public.ledgra_companies;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  -- Who closes a period, or approves large entries, isn't passed by whoever sets the policy for it.
  if exists (
    select from unnest('{period_lock_strength,period_lock_override_roles,approval_enabled,approval_required_over,
      auto_post_threshold,opening_balances_locked}'::text[]) key
    where p_patch ? 'accounting_policy' and app.setting('fiscora', p_patch, 'accounting_policy', key)
      is distinct from app.setting('fiscora', v_settings, 'accounting_policy', key))
  then
    perform app.require_finance(p_company_id, 'accounting.approve');
  end if;
  update public.ledgra_companies c set settings = (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(c.settings || p_patch)
    where value <> 'null' or not p_patch ? key)
  where id = p_company_id returning * into v_company;
  if v_before is distinct from app.posting_account(p_company_id, 'inventory') and exists (
    select from public.ledgra_stock_locations l join public.ledgra_items i on i.id = l.item_id
    where l.company_id = p_company_id and l.value <> 0 and i.inventory_account_id is null)
  then
    raise exception 'Stock is booked on "%". Choose that account on the items in stock before another becomes the default.',
      (select name from public.ledgra_accounts where id = v_before) using errcode = 'PT409';
  end if;
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', (select jsonb_agg(key) from jsonb_object_keys(p_patch) key))
      || app.changed_settings(v_settings, v_company.settings));
  return v_company;
end $$;
select app.offer('public.ledgra_merge_settings(uuid,jsonb)', 'authenticated');

create or replace function public.ledgra_set_up_company(
  p_company jsonb, p_accounts jsonb default '[]', p_tax_rates jsonb default '[]', p_modules jsonb default '{}',
  p_entries jsonb default '[]'
) returns public.ledgra_companies language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_companies := jsonb_populate_record(null::public.ledgra_companies, jsonb_strip_nulls(p_company));
  v_id uuid;
begin
  perform app.require_keys(p_company,
    '{id,workspace_id,name,legal_name,tax_id,industry,address,base_currency,fiscal_year_start,settings}');
  if not coalesce(v.workspace_id = any (app.my_workspaces('editor'))
    and v.workspace_id <> all (app.my_reduced_workspaces()), false)
  then
    raise exception 'Your role in this workspace doesn''t allow setting up a company.' using errcode = '42501';
  end if;

  insert into public.ledgra_companies (id, workspace_id, name, legal_name, tax_id, industry, address, base_currency,
    fiscal_year_start, settings, created_by)
  values (coalesce(v.id, gen_random_uuid()), v.workspace_id, trim(v.name), v.legal_name, v.tax_id, v.industry, v.address,
    coalesce(v.base_currency, 'USD'), coalesce(v.fiscal_year_start, 1), coalesce(v.settings, '{}'), auth.uid())
  on conflict (id) do nothing returning id into v_id;
  if v_id is null then
    select * into v from public.ledgra_companies where id = v.id and created_by = auth.uid();
    if v.id is null then raise exception 'This company exists already.' using errcode = 'PT409'; end if;
    return v;
  end if;

  update public.ledgra_companies set modules = p_modules where id = v_id;
  insert into public.ledgra_module_prefs (user_id, company_id, enabled) values (auth.uid(), v_id, p_modules)
  on conflict (user_id, company_id) do update set enabled = excluded.enabled, developer_mode = false;

  insert into public.ledgra_accounts (company_id, code, name, account_type, sub_type, is_system, description, position)
  select v_id, a.code, a.name, a.account_type, a.sub_type, coalesce(a.is_system, false), a.description, n
  from jsonb_array_elements(p_accounts) with ordinality l (account, n)
  cross join lateral jsonb_populate_record(null::public.ledgra_accounts, account) a;

  insert into public.ledgra_tax_rates (company_id, name, rate, tax_class, direction, tax_type, region, is_default, position,
    output_account_id, input_account_id)
  select v_id, r.name, r.rate, coalesce(r.tax_class, 'standard'), coalesce(r.direction, 'both'), r.tax_type, r.region,
    coalesce(r.is_default, false), n, app.default_account(v_id, 'output_tax'), app.default_account(v_id, 'input_tax')
  from jsonb_array_elements(p_tax_rates) with ordinality l (rate, n)
  cross join lateral jsonb_populate_record(null::public.ledgra_tax_rates, l.rate) r;

  insert into public.ledgra_number_sequences (company_id, sequence_type, prefix, next_number)
  values (v_id, 'invoice', 'INV-', 1001), (v_id, 'bill', 'BILL-', 1001), (v_id, 'journal', 'JE-', 1001),
    (v_id, 'expense', 'EXP-', 1001)
  on conflict (company_id, sequence_type) do nothing;

  perform app.begin_books(v_id, p_entries);

  select * into v from public.ledgra_companies where id = v_id;
  return v;
end $$;
select app.offer('public.ledgra_set_up_company(jsonb,jsonb,jsonb,jsonb,jsonb)', 'authenticated');

create or replace function app.await_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-watch', jsonb_build_object('company_id', new.id), app.next_report_run(new.id, 'daily'), new.id::text);
  return null;
end $$;

-- A portal and every mailed paper open the logo past the rules of the file itself. So it is one that whoever
-- sets it may open too.
create or replace function app.guard_logo() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_path constant text := app.stored_path(new.logo_url);
begin
  if v_path is not null and not public.may_use_files(array[v_path]) then
    raise exception 'This file isn''t yours to show.' using errcode = '42501';
  end if;
  return new;
end $$;

-- The people who are told when something was tampered with.
create or replace function public.ledgra_admin_addresses(p_company_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct u.email::text), '{}') from public.ledgra_companies c
  join public.workspace_members w on w.workspace_id = c.workspace_id
  left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
  join auth.users u on u.id = w.user_id
  where c.id = p_company_id and (app.role_rank(w.role) >= 3 or m.role = 'ledgra_admin') and u.email is not null
$$;
select app.offer('public.ledgra_admin_addresses(uuid)', 'service_role');

-- Pay runs of a workspace are written one after another, since its companies share the people of HR.
create or replace function app.lock_pay(p_company_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform pg_advisory_xact_lock(hashtextextended('pay ' || workspace_id, 0)) from public.ledgra_companies where id = p_company_id;
  perform app.lock_books(p_company_id);
end $$;

-- companies/<company>/…, such as its logo, is for those who see the company. It stands on every paper, so those who
-- choose it are the ones who change it.
create or replace function app.may_use_company_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_companies c
      where c.workspace_id::text = split_part(path, '/', 1) and c.id::text = split_part(path, '/', 4)
        and c.id = any (app.my_finance_companies(case when p_write then 'settings.edit' end))))
$$;

create or replace function app.tell_companies_notation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_companies set settings = settings where workspace_id = new.id;
  return null;
end $$;

-- ---------------------------------------------------------------- what the core asks

create or replace function app.fiscora_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (
    select from app.my_finance_roles() r join public.ledgra_companies c on c.id = r.company_id
    where c.workspace_id = (p_about ->> 'workspace_id')::uuid and r.role is not null))
$$;

create or replace function app.fiscora_invited_to(p_invitation jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(name) from public.ledgra_companies
  where id = (p_invitation ->> 'company_id')::uuid and workspace_id = (p_invitation ->> 'workspace_id')::uuid
$$;

create or replace function app.fiscora_named_things(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('id', id, 'name', name, 'created_at', created_at)) from public.ledgra_companies
  where workspace_id = (p_about ->> 'workspace_id')::uuid and not coalesce(settings ? 'demo', false)
$$;

-- What quotes, costs and senders in other apps begin with: as the first books of the workspace have it, samples aside.
create or replace function public.ledgra_usual_terms(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object('currency', c.base_currency, 'address', c.address, 'tax_rate', (
    select rate from public.ledgra_tax_rates where company_id = c.id and is_default and is_active order by position, id limit 1)))
  from public.ledgra_companies c
  where c.workspace_id = p_workspace_id and c.settings -> 'demo' is null and p_workspace_id = any (app.my_workspaces('viewer'))
  order by c.created_at, c.id limit 1
$$;
select app.offer('public.ledgra_usual_terms(uuid)', 'authenticated');

-- Books a list of events in their order, as people would from the screens: entries by hand (`lines`), invoices
-- and bills (`kind`, under a `key`), their payments (`pays` names that key) and goods that come and go (`goods`).
create or replace function app.begin_books(p_company_id uuid, p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_kind text;
  v_id uuid;
  v_contact uuid;
  v_made jsonb := '{}';
  v_type text;
begin
  for v in select value from jsonb_array_elements(p_events) loop
    if v ? 'pays' then
      v_kind := v_made #>> array[v ->> 'pays', 'kind'];
      v_id := v_made #>> array[v ->> 'pays', 'id'];
      perform app.record_payment(v_kind, v_id, jsonb_build_object('payment_date', v ->> 'date', 'payment_method', 'bank_transfer',
        'amount', app.document_row(v_kind, v_id) -> 'amount_due', 'account_id', app.account_by_code(p_company_id, '1010')));
    elsif v ? 'kind' then
      v_kind := v ->> 'kind';
      v_type := case v_kind when 'invoice' then 'customer' else 'vendor' end;
      select id into v_contact from public.ledgra_contacts
      where company_id = p_company_id and name = v ->> 'contact' and contact_type = v_type;
      if v_contact is null then
        insert into public.ledgra_contacts (company_id, name, contact_type) values (p_company_id, v ->> 'contact', v_type)
        returning id into v_contact;
      end if;
      v_id := app.save_document(p_company_id, v_kind, jsonb_build_object('contact_id', v_contact, 'issue_date', v ->> 'date',
        'due_date', v ->> 'due_date'), (
          select jsonb_agg(jsonb_build_object('description', line -> 'description', 'quantity', line -> 'quantity',
            'unit_price', line -> 'unit_price', 'account_id', app.account_by_code(p_company_id, line ->> 'code'), 'tax_rate_id', (
              select id from public.ledgra_tax_rates where company_id = p_company_id and rate = (line ->> 'rate')::numeric
              order by position limit 1)) order by n)
          from jsonb_array_elements(v -> 'lines') with ordinality l (line, n)));
      perform app.move_document(v_kind, v_id, case v_kind when 'invoice' then 'sent' else 'awaiting_payment' end);
      v_made := v_made || jsonb_build_object(v ->> 'key', jsonb_build_object('kind', v_kind, 'id', v_id));
    elsif v ? 'goods' then
      if app.default_warehouse(p_company_id) is null then
        insert into public.ledgra_warehouses (company_id, name, is_default) values (p_company_id, 'Main warehouse', true);
      end if;
      insert into public.ledgra_items (company_id, name, unit_price, track_inventory)
      select p_company_id, good ->> 'name', coalesce((good ->> 'unit_price')::numeric, 0), true
      from jsonb_array_elements(v -> 'goods') good
      where not exists (select from public.ledgra_items where company_id = p_company_id and name = good ->> 'name');
      v_type := case when (v #>> '{goods,0,quantity}')::numeric > 0 then 'grn' else 'sale' end;
      perform app.move_stock(p_company_id, v_type, jsonb_build_object('date', v ->> 'date', 'description', v ->> 'description',
          'source_type', 'stock', 'source_id', gen_random_uuid()), (
        select jsonb_agg(jsonb_build_object('item_id', i.id, 'warehouse_id', app.default_warehouse(p_company_id),
          'quantity_delta', good -> 'quantity', 'unit_cost', good -> 'unit_cost') order by n)
        from jsonb_array_elements(v -> 'goods') with ordinality g (good, n)
        join public.ledgra_items i on i.company_id = p_company_id and i.name = good ->> 'name'));
    else
      perform app.post_entry(p_company_id, v - '{lines,created_by,overrides_lock}'::text[], (
        select jsonb_agg(line - 'code' || jsonb_build_object('account_id', app.account_by_code(p_company_id, line ->> 'code')) order by n)
        from jsonb_array_elements(v -> 'lines') with ordinality l (line, n)));
    end if;
  end loop;
end $$;
