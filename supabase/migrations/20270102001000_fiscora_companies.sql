-- Finance companies: who may do what in their books, and the lines with which every later table of the
-- finance apps protects itself and tells the audit log.

create table public.ledgra_companies (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  legal_name text,
  tax_id text,
  tax_registration_number text,
  trn text,
  industry text,
  logo_url text,
  address jsonb check (jsonb_typeof(address) = 'object'),
  base_currency text not null default 'USD' check (base_currency ~ '^[A-Z]{3}$'),
  fiscal_year_start integer not null default 1 check (fiscal_year_start between 1 and 12),
  default_language text,
  print_language text,
  locale text,
  settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.ledgra_companies (workspace_id, created_at, id);
select app.touches('public.ledgra_companies');

-- ---------------------------------------------------------------- roles and members

-- What can be done in which area of the books. Each pair is a capability, such as "sales.edit".
create function app.finance_areas() returns text[] language sql immutable set search_path = '' as $$
  select '{sales,purchases,banking,accounting,payroll,reports,settings}'::text[]
$$;
create function app.finance_actions() returns text[] language sql immutable set search_path = '' as $$
  select '{view,edit,approve,post}'::text[]
$$;

-- A company's own roles: for each area the list of actions it allows.
create table public.ledgra_roles (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  permissions jsonb not null default '{}' check (jsonb_typeof(permissions) = 'object'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
create unique index on public.ledgra_roles (company_id, lower(trim(name)));
select app.touches('public.ledgra_roles');

-- People whose role differs from what their place in the workspace gives them. Someone who is yet to join
-- the workspace is known by address alone.
create table public.ledgra_members (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  email text not null check (email = lower(trim(email)) and email like '%_@_%'),
  user_id uuid references auth.users (id) on delete cascade,
  role text check (role in ('ledgra_admin', 'ledgra_bookkeeper', 'ledgra_viewer')),
  role_id uuid,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint one_role check (num_nonnulls(role, role_id) = 1),
  unique (company_id, email),
  unique (company_id, user_id),
  foreign key (role_id, company_id) references public.ledgra_roles (id, company_id)
);
create index on public.ledgra_members (user_id);
create index on public.ledgra_members (role_id);
select app.touches('public.ledgra_members');

create function app.link_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.email := lower(trim(new.email));
  new.user_id := (
    select m.user_id from public.ledgra_companies c
    join public.workspace_members m on m.workspace_id = c.workspace_id
    join auth.users u on u.id = m.user_id
    where c.id = new.company_id and lower(u.email) = new.email
    limit 1);
  return new;
end $$;
create trigger link_member before insert on public.ledgra_members
  for each row execute function app.link_finance_member();

-- A role waits for whoever joins, and ends with their place in the workspace.
create function app.follow_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    delete from public.ledgra_members f using public.ledgra_companies c
    where c.id = f.company_id and c.workspace_id = old.workspace_id and f.user_id = old.user_id;
  else
    update public.ledgra_members f set user_id = new.user_id
    from public.ledgra_companies c, auth.users u
    where c.id = f.company_id and c.workspace_id = new.workspace_id and f.user_id is null
      and u.id = new.user_id and f.email = lower(u.email);
  end if;
  return null;
end $$;
create trigger follow_finance_member after insert or delete on public.workspace_members
  for each row execute function app.follow_finance_member();

create function app.follow_finance_email() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- The new address may have been waiting for someone: that place is not theirs to take.
  delete from public.ledgra_members waiting using public.ledgra_members mine
  where waiting.company_id = mine.company_id and mine.user_id = new.id
    and waiting.email = lower(new.email) and waiting.user_id is null;
  update public.ledgra_members set email = lower(new.email) where user_id = new.id;
  return null;
end $$;
create trigger follow_finance_email after update of email on auth.users
  for each row when (old.email is distinct from new.email) execute function app.follow_finance_email();

-- Whoever sets up a company runs its books.
create function app.join_own_finance_company() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.ledgra_members (company_id, email, role, created_by)
  select new.id, lower(u.email), 'ledgra_admin', new.created_by from auth.users u where u.id = new.created_by;
  return null;
end $$;
create trigger join_own_company after insert on public.ledgra_companies
  for each row execute function app.join_own_finance_company();

-- ---------------------------------------------------------------- who may do what

-- The capability "admin" is for what decides over others: members, roles, and the company's end. Pay is
-- for admins and the roles that name it.
create function app.finance_role_allows(p_role text, p_permissions jsonb, p_capability text) returns boolean
language sql immutable set search_path = '' as $$
  select case
    when p_role = 'ledgra_admin' then true
    when p_capability = 'admin' then false
    when p_permissions is not null then
      coalesce(p_permissions -> split_part(p_capability, '.', 1) ? split_part(p_capability, '.', 2), false)
    when split_part(p_capability, '.', 1) = 'payroll' then false
    when split_part(p_capability, '.', 2) = 'view' then p_role is not null
    when split_part(p_capability, '.', 2) in ('edit', 'post') then
      p_role = 'ledgra_bookkeeper' and split_part(p_capability, '.', 1) <> 'settings'
    else false
  end
$$;

-- The caller's role in each company: the one they were given there, else what their place in the workspace
-- says. Its admins are admins here too, so that a company is never without one. Whoever a company of the
-- workspace holds back, and every guest, needs a role of their own.
create function app.my_finance_roles() returns table (company_id uuid, role text, permissions jsonb)
language sql stable security definer set search_path = '' as $$
  select c.id,
    case
      when app.role_rank(w.role) >= 3 then 'ledgra_admin'
      when m.id is not null then m.role
      when w.role = 'guest' or w.workspace_id = any ((select app.my_partly_closed_workspaces())::uuid[]) then null
      when w.role = 'editor' and w.workspace_id <> all ((select app.my_reduced_workspaces())::uuid[])
        then 'ledgra_bookkeeper'
      else 'ledgra_viewer'
    end,
    r.permissions
  from public.workspace_members w
  join public.ledgra_companies c on c.workspace_id = w.workspace_id
  left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
  left join public.ledgra_roles r on r.id = m.role_id
  where w.user_id = auth.uid()
$$;

-- The companies in which the caller has a capability; without one, those in which they may see anything.
create function app.my_finance_companies(p_capability text default null) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(company_id), '{}') from app.my_finance_roles()
  where case
    when p_capability is not null then app.finance_role_allows(role, permissions, p_capability)
    else role is not null or exists (select from jsonb_each(permissions) p where jsonb_array_length(app.list(p.value)) > 0)
  end
$$;

-- The nearest of the three common roles, for a company's own roles too.
create function public.ledgra_user_role(p_company_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(role, case
    when permissions is null then null
    when jsonb_path_exists(permissions, '$.*[*] ? (@ == "edit")') then 'ledgra_bookkeeper'
    else 'ledgra_viewer'
  end) from app.my_finance_roles() where company_id = p_company_id
$$;
select app.offer('public.ledgra_user_role(uuid)', 'authenticated');

create function public.ledgra_my_capabilities(p_company_id uuid) returns text[]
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
create function app.require_finance(p_company_id uuid, p_capability text) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not coalesce(p_company_id = any (app.my_finance_companies(p_capability)), false) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
end $$;

-- ---------------------------------------------------------------- protection in one line

create function app.check_finance_capability(p_capability text) returns text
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

-- Records of a finance company, as in app.protect_finance('public.ledgra_bills', 'purchases.view', 'purchases.edit').
create function app.protect_finance(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
declare
  v_may constant text := 'company_id = any ((select app.my_finance_companies(%L))::uuid[])';
  v_read constant text := format(v_may, app.check_finance_capability(p_read));
  v_write constant text := format(v_may, app.check_finance_capability(p_write));
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
end $$;

-- The same for rows that belong to a company only through another one, such as the lines of a bill:
-- app.protect_finance_lines('public.ledgra_bill_lines', 'bill_id', 'public.ledgra_bills', 'purchases.view', 'purchases.edit').
create function app.protect_finance_lines(
  p_table regclass, p_column text, p_parent regclass, p_read text, p_write text
) returns void language plpgsql set search_path = '' as $$
declare
  v_may constant text := format(
    'exists (select from %s parent where parent.id = %I.%I and parent.company_id = any ((select app.my_finance_companies(%%L))::uuid[]))',
    p_parent, (select relname from pg_class where oid = p_table), p_column);
  v_read constant text := format(v_may, app.check_finance_capability(p_read));
  v_write constant text := format(v_may, app.check_finance_capability(p_write));
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
end $$;

-- ---------------------------------------------------------------- the audit log

-- Written by the database alone. The area says who reads an entry: pay is for those who may see it, and
-- "access" for admins.
create table public.ledgra_audit_log (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  user_id uuid references auth.users (id) on delete set null,
  action text not null,
  entity_type text not null,
  entity_id text,
  changes jsonb not null default '{}',
  area text not null default 'accounting',
  created_at timestamptz not null default clock_timestamp()
);
create index on public.ledgra_audit_log (company_id, created_at desc, id);
create index on public.ledgra_audit_log (company_id, entity_type, created_at desc);

select app.lock_table('public.ledgra_audit_log');
select app.only_read('public.ledgra_audit_log');
create policy read on public.ledgra_audit_log for select to authenticated using (
  company_id = any (case area
    when 'access' then (select app.my_finance_companies('admin'))::uuid[]
    when 'payroll' then (select app.my_finance_companies('payroll.view'))::uuid[]
    else (select app.my_finance_companies('accounting.view'))::uuid[]
  end)
  or user_id = (select auth.uid()) and company_id = any ((select app.my_finance_companies())::uuid[])
);

-- For functions: an entry in the caller's name. A company that is being deleted has no log left to keep.
create function app.log_finance(
  p_company_id uuid, p_entity_type text, p_entity_id text, p_action text,
  p_changes jsonb default '{}', p_area text default 'accounting'
) returns void language sql security definer set search_path = '' as $$
  insert into public.ledgra_audit_log (company_id, user_id, entity_type, entity_id, action, changes, area)
  select id, auth.uid(), p_entity_type, p_entity_id, p_action, coalesce(p_changes, '{}'), p_area
  from public.ledgra_companies where id = p_company_id
$$;

-- Rows added together, as by an import, are one entry.
create function app.log_finance_added() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_finance(
    company_id, tg_argv[0], case when count(*) = 1 then min(added ->> 'id') end, 'created',
    case when count(*) = 1 then jsonb_strip_nulls(jsonb_build_object('name', min(added ->> 'name')))
      else jsonb_build_object('count', count(*)) end,
    tg_argv[1])
  from (
    select coalesce(r ->> 'company_id', r ->> 'id')::uuid as company_id, r as added
    from (select to_jsonb(rows) as r from rows) rows
  ) rows group by company_id;
  return null;
end $$;

-- The fields that changed, before and after.
create function app.log_finance_changed() returns trigger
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
  perform app.log_finance(
    v_company, tg_argv[0], v_id, case tg_op when 'DELETE' then 'deleted' else 'updated' end, v_changes, tg_argv[1]);
  return null;
end $$;

-- From here on every change of a table leaves an entry, whoever makes it:
-- app.audit_finance('public.ledgra_bills', 'bill'). p_untold names columns that the log leaves out.
create function app.audit_finance(
  p_table regclass, p_entity_type text, p_area text default 'accounting', p_untold text[] default '{}'
) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create trigger log_added after insert on %s referencing new table as rows
    for each statement execute function app.log_finance_added(%L, %L)', p_table, p_entity_type, p_area);
  execute format('create trigger log_changed after update or delete on %s
    for each row execute function app.log_finance_changed(%L, %L, %L)', p_table, p_entity_type, p_area, p_untold);
end $$;

select app.audit_finance('public.ledgra_companies', 'company', 'accounting', '{settings}');
select app.audit_finance('public.ledgra_roles', 'role', 'access');
select app.audit_finance('public.ledgra_members', 'member', 'access');

-- What people do with an alert changes no record but is to be kept. No other kind of entry is theirs to write.
create function public.ledgra_log_alert(p_company_id uuid, p_entity_id text, p_action text, p_changes jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.view');
  perform app.log_finance(p_company_id, 'archive_alert', p_entity_id, p_action, p_changes);
end $$;
select app.offer('public.ledgra_log_alert(uuid, text, text, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- companies, their members and settings

select app.lock_table('public.ledgra_companies');
-- Whoever adds one gets the row back in the same moment, before their role counts.
create policy read on public.ledgra_companies for select to authenticated
  using (id = any ((select app.my_finance_companies())::uuid[])
    or (created_by = (select auth.uid()) and created_at = now()));
create policy add on public.ledgra_companies for insert to authenticated
  with check (workspace_id = any ((select app.my_workspaces('editor'))::uuid[])
    and workspace_id <> all ((select app.my_reduced_workspaces())::uuid[]));
create policy change on public.ledgra_companies for update to authenticated
  using (id = any ((select app.my_finance_companies('settings.edit'))::uuid[]));
-- A company stays in its workspace, changes its settings key by key, and ends only by name.
revoke update, delete on public.ledgra_companies from authenticated;
grant update (
  name, legal_name, tax_id, tax_registration_number, trn, industry, logo_url, address, base_currency,
  fiscal_year_start, default_language, print_language, locale
) on public.ledgra_companies to authenticated;

select app.protect_finance('public.ledgra_roles', 'settings.view', 'admin');
select app.protect_finance('public.ledgra_members', 'admin', 'admin');
-- Whose place it is follows from the address.
revoke insert, update on public.ledgra_members from authenticated;
grant insert (id, company_id, email, role, role_id) on public.ledgra_members to authenticated;
grant update (role, role_id) on public.ledgra_members to authenticated;

-- Puts whole objects under their keys and leaves the others alone, so that two panels saved at once both
-- keep theirs. A key whose value is null goes.
create function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare v_company public.ledgra_companies;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  update public.ledgra_companies c set settings = (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(c.settings || p_patch)
    where value <> 'null' or not p_patch ? key)
  where id = p_company_id returning * into v_company;
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', (select jsonb_agg(key) from jsonb_object_keys(p_patch) key)));
  return v_company;
end $$;
select app.offer('public.ledgra_merge_settings(uuid, jsonb)', 'authenticated');

-- Deleting a company takes its books along, so its name has to be typed.
create function public.ledgra_delete_company(p_company_id uuid, p_name text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'admin');
  if not exists (select from public.ledgra_companies where id = p_company_id and trim(name) = trim(p_name)) then
    raise exception 'Type the company''s name as it is written to delete it.' using errcode = '22023';
  end if;
  update public.sharewick_companies
  set ledgra_company_id = null, ledgra_sbc_expense_account_id = null, ledgra_apic_account_id = null
  where ledgra_company_id = p_company_id;
  delete from public.ledgra_companies where id = p_company_id;
end $$;
select app.offer('public.ledgra_delete_company(uuid, text)', 'authenticated');

-- ---------------------------------------------------------------- what a person has switched on

create table public.ledgra_module_prefs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  -- Without a company, what counts while none is open.
  company_id uuid references public.ledgra_companies (id) on delete cascade,
  enabled jsonb not null default '{}' check (jsonb_typeof(enabled) = 'object'),
  developer_mode boolean not null default false,
  ui_prefs jsonb not null default '{}' check (jsonb_typeof(ui_prefs) = 'object'),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique nulls not distinct (user_id, company_id)
);
create index on public.ledgra_module_prefs (company_id);
select app.touches('public.ledgra_module_prefs');
select app.protect_personal('public.ledgra_module_prefs');
select app.only_read('public.ledgra_module_prefs');

create function app.my_module_prefs(p_company_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  if p_company_id is not null and not p_company_id = any (app.my_finance_companies()) then
    raise exception 'You can''t see this company.' using errcode = '42501';
  end if;
  insert into public.ledgra_module_prefs (user_id, company_id) values (auth.uid(), p_company_id)
  on conflict (user_id, company_id) do update set updated_at = now() returning id into v_id;
  return v_id;
end $$;

-- Merges interface preferences, so that two windows that change different ones both keep theirs.
create function public.ledgra_merge_ui_prefs(p_company_id uuid, p_patch jsonb) returns public.ledgra_module_prefs
language plpgsql security definer set search_path = '' as $$
declare
  v_id constant uuid := app.my_module_prefs(p_company_id);
  v_prefs public.ledgra_module_prefs;
begin
  update public.ledgra_module_prefs set ui_prefs = ui_prefs || p_patch where id = v_id returning * into v_prefs;
  return v_prefs;
end $$;
select app.offer('public.ledgra_merge_ui_prefs(uuid, jsonb)', 'authenticated');

-- Switches modules and keeps in the company's log what was done. p_enabled holds the switches that change;
-- null takes one back to its default. p_module is the one that was meant, the others followed from it.
create function public.ledgra_switch_modules(
  p_company_id uuid, p_action text, p_enabled jsonb default '{}', p_module text default null,
  p_developer_mode boolean default null
) returns public.ledgra_module_prefs
language plpgsql security definer set search_path = '' as $$
declare
  v_id constant uuid := app.my_module_prefs(p_company_id);
  v_prefs public.ledgra_module_prefs;
begin
  if p_action <> all ('{module_enabled,module_disabled,module_override_cleared,developer_mode_on,developer_mode_off,'
    'bulk_enable_ready,bulk_enable_all,reset_to_defaults,import_prefs}'::text[]) then
    raise exception 'There is no change of modules called "%".', p_action using errcode = '22023';
  end if;
  update public.ledgra_module_prefs set
    enabled = case p_action when 'reset_to_defaults' then '{}' else jsonb_strip_nulls(enabled || p_enabled) end,
    developer_mode = case p_action when 'reset_to_defaults' then false else coalesce(p_developer_mode, developer_mode) end
  where id = v_id returning * into v_prefs;
  perform app.log_finance(p_company_id, 'ledgra_module_prefs', v_id::text, p_action, case
    when p_action = 'import_prefs' then
      jsonb_build_object('count', (select count(*) from jsonb_object_keys(p_enabled)))
    when p_module is null then '{}'
    else jsonb_build_object('module', p_module, 'cascaded', (
      select coalesce(jsonb_agg(key), '[]') from jsonb_object_keys(p_enabled) key where key <> p_module))
  end);
  return v_prefs;
end $$;
select app.offer('public.ledgra_switch_modules(uuid, text, jsonb, text, boolean)', 'authenticated');

select app.announce('public.ledgra_companies', 'public.ledgra_module_prefs');

-- ---------------------------------------------------------------- files

-- Files of the finance apps whose path names a company are for those who may see it, the others for whoever
-- sees any company of the workspace.
create function app.may_use_finance_files(p_paths text[]) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    where split_part(path, '/', 2) = 'fiscora' and not exists (
      select from public.ledgra_companies c
      where c.workspace_id::text = split_part(path, '/', 1)
        and c.id = any ((select app.my_finance_companies())::uuid[])
        and (c.id::text = any (string_to_array(path, '/')) or not exists (
          select from public.ledgra_companies named
          where named.workspace_id = c.workspace_id and named.id::text = any (string_to_array(path, '/'))))
    )
  )
$$;

alter function public.may_use_files(text[], boolean) set schema app;
alter function app.may_use_files(text[], boolean) rename to may_use_equity_files;
revoke all on function app.may_use_equity_files(text[], boolean) from public, anon, authenticated, service_role;
create function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_equity_files(p_paths, p_write) and app.may_use_finance_files(p_paths)
$$;
select app.offer('public.may_use_files(text[], boolean)', 'authenticated');
