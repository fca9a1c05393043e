-- Companies, and who may do what in them: a company's records follow the workspace role and, on top,
-- the access level that the company's settings give a person.

create table public.sharewick_companies (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  jurisdiction text,
  incorporation_date date,
  authorized_shares bigint not null default 10000000 check (authorized_shares >= 0),
  option_pool_authorized bigint not null default 0 check (option_pool_authorized >= 0),
  par_value numeric check (par_value >= 0),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  ledgra_company_id uuid,
  ledgra_sbc_expense_account_id uuid,
  ledgra_apic_account_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.sharewick_companies (workspace_id, created_at, id);
select app.touches('public.sharewick_companies');

create table public.sharewick_settings (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null unique references public.sharewick_companies (id) on delete cascade,
  settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object'),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.touches('public.sharewick_settings');

-- Investors who look into a single company, as guests of its workspace.
create table public.sharewick_investor_invitations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  email text not null check (email = lower(trim(email)) and email like '%_@_%'),
  permission text not null check (permission in ('own_holdings', 'cap_table')),
  shareholder_id uuid,
  portal_id uuid,
  sent_at timestamptz default now(),
  expires_at timestamptz not null default now() + interval '7 days',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, email)
);
create index on public.sharewick_investor_invitations (email);
select app.touches('public.sharewick_investor_invitations');

-- ---------------------------------------------------------------- who may do what in a company

-- The level that the company's "access" setting gives an address: the person's own entry,
-- else the rule for the address's domain, else the default. Null means no restriction. Of several
-- entries the last one counts, and only a person by name can have full access.
create function app.access_level(p_access jsonb, p_email text) returns text
language sql immutable set search_path = '' as $$
  select coalesce(
    (select value ->> 'role' from jsonb_array_elements(app.list(p_access -> 'people')) with ordinality
     where lower(trim(value ->> 'email')) = p_email order by ordinality desc limit 1),
    (select value ->> 'role' from jsonb_array_elements(app.list(p_access -> 'domainRules')) with ordinality
     where lower(trim(value ->> 'domain')) = split_part(p_email, '@', 2) and value ->> 'role' <> 'admin'
     order by ordinality desc limit 1),
    p_access ->> 'defaultRole'
  )
$$;

-- Areas: 'ownership' is who owns what, 'people' is grants and what follows from them,
-- 'records' is everything else. An investor sees ownership only; an employee sees only
-- the rows that carry their own address; an auditor sees all and changes nothing.
create function app.level_allows(p_level text, p_area text, p_write boolean) returns boolean
language sql immutable set search_path = '' as $$
  select case
    when p_level is null or p_level in ('admin', 'editor') then true
    when p_write then false
    when p_level = 'auditor' then true
    when p_level = 'investor' then p_area = 'ownership'
    else false
  end
$$;

create function app.my_email() returns text language sql stable security definer set search_path = '' as $$
  select lower(email) from auth.users where id = auth.uid()
$$;

create function app.my_guest_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  join public.sharewick_investor_invitations i on i.company_id = c.id and i.email = (select app.my_email())
  where m.user_id = auth.uid() and m.role = 'guest'
$$;

create function app.my_member_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where c.workspace_id = any ((select app.my_workspaces())::uuid[])
    or c.id = any ((select app.my_guest_companies())::uuid[])
$$;

-- The companies in which the caller may read (or change) an area. Members without a level are not
-- restricted; a guest without one sees their own rows alone.
create function app.my_companies(p_area text, p_write boolean default false) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  left join public.sharewick_settings s on s.company_id = c.id
  where m.user_id = auth.uid()
    and (not p_write or app.role_rank(m.role) >= 2)
    and (m.role <> 'guest' or c.id = any ((select app.my_guest_companies())::uuid[]))
    and (app.role_rank(m.role) >= 3 or app.level_allows(
      coalesce(
        app.access_level(s.settings -> 'access', (select app.my_email())),
        case m.role when 'guest' then 'employee' end
      ), p_area, p_write))
$$;

create function app.my_managed_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where c.workspace_id = any (app.my_workspaces('admin'))
$$;

-- Records of a company. p_own names the column with a holder's address, so that people who
-- see nothing else still see their own rows.
create function app.protect_company(p_table regclass, p_area text, p_own text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated
    using (company_id = any ((select app.my_companies(%L))::uuid[]))', p_table, p_area);
  execute format('create policy add on %s for insert to authenticated
    with check (company_id = any ((select app.my_companies(%L, true))::uuid[]))', p_table, p_area);
  execute format('create policy change on %s for update to authenticated
    using (company_id = any ((select app.my_companies(%L, true))::uuid[]))', p_table, p_area);
  execute format('create policy remove on %s for delete to authenticated
    using (company_id = any ((select app.my_companies(%L, true))::uuid[]))', p_table, p_area);
  if p_own is not null then
    execute format('create policy read_own on %s for select to authenticated
      using (lower(%I) = (select app.my_email()) and company_id = any ((select app.my_member_companies())::uuid[]))',
      p_table, p_own);
  end if;
end $$;

select app.protect_workspace('public.sharewick_companies');
create policy read_as_guest on public.sharewick_companies for select to authenticated
  using (id = any ((select app.my_guest_companies())::uuid[]));
-- An editor whose level is read-only must not change the company either.
create policy change_by_level on public.sharewick_companies as restrictive for update to authenticated
  using (id = any ((select app.my_companies('ownership', true))::uuid[]));
create policy remove_by_admin on public.sharewick_companies as restrictive for delete to authenticated
  using (id = any ((select app.my_managed_companies())::uuid[]));
-- A company stays in its workspace, or an editor could carry it off to one of their own. When it
-- was created is not for people to say either: the log of changes begins there.
revoke insert, update on public.sharewick_companies from authenticated;
grant update (
  name, jurisdiction, incorporation_date, authorized_shares, option_pool_authorized, par_value,
  ledgra_company_id, ledgra_sbc_expense_account_id, ledgra_apic_account_id
) on public.sharewick_companies to authenticated;
grant insert (
  id, workspace_id, created_by, name, jurisdiction, incorporation_date, authorized_shares, option_pool_authorized,
  par_value, ledgra_company_id, ledgra_sbc_expense_account_id, ledgra_apic_account_id
) on public.sharewick_companies to authenticated;

select app.protect_company('public.sharewick_investor_invitations', 'records');
-- Invitations open a company, so only the functions for them write them.
revoke insert, update, delete on public.sharewick_investor_invitations from authenticated;

-- Whether the caller may read (or change) an area of a company.
create function public.may_use_company(p_company_id uuid, p_area text, p_write boolean default false)
returns boolean language sql stable security definer set search_path = '' as $$
  select p_company_id = any (app.my_companies(p_area, p_write))
$$;
select app.offer('public.may_use_company(uuid, text, boolean)', 'authenticated');

-- Deleting a company takes all of its records along; only workspace admins may.
create function public.sharewick_delete_company(p_company_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins can delete a company.' using errcode = '42501';
  end if;
  delete from public.sharewick_companies where id = p_company_id;
end $$;
select app.offer('public.sharewick_delete_company(uuid)', 'authenticated');

-- ---------------------------------------------------------------- settings

-- Everyone in a company needs its settings, but the list of who may see what holds the addresses of
-- all its investors. So the table is for those who see all records, and others read it through
-- sharewick_read_settings. Everyone writes through sharewick_merge_settings.
select app.lock_table('public.sharewick_settings');
revoke insert, update, delete on public.sharewick_settings from authenticated;
create policy read on public.sharewick_settings for select to authenticated
  using (company_id = any ((select app.my_companies('records'))::uuid[]));

-- People who see only a part of the company find themselves alone in the list.
create function public.sharewick_read_settings(p_company_ids uuid[])
returns table (company_id uuid, settings jsonb)
language sql stable security definer set search_path = '' as $$
  select s.company_id, case
    when s.company_id = any ((select app.my_companies('records'))::uuid[]) or not s.settings ? 'access' then s.settings
    else s.settings || jsonb_build_object('access', jsonb_build_object('people', jsonb_build_array(
      jsonb_build_object('email', app.my_email(), 'role', app.access_level(s.settings -> 'access', app.my_email())))))
  end
  from public.sharewick_settings s
  where s.company_id = any (p_company_ids) and s.company_id = any ((select app.my_member_companies())::uuid[])
$$;
select app.offer('public.sharewick_read_settings(uuid[])', 'authenticated');

-- Lays a patch over the stored object. The groups of switches and defaults are merged field by
-- field, so that two people who change different ones both see theirs kept; any other key is whole.
create function app.merge_settings(p_stored jsonb, p_patch jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  select p_stored || coalesce(jsonb_object_agg(
    key,
    case
      when key in ('features', 'waterfall', 'equity', 'board', 'safes', 'snapshots', 'display')
        and jsonb_typeof(value) = 'object' and jsonb_typeof(p_stored -> key) = 'object'
      then (p_stored -> key) || value
      else value
    end
  ), '{}') from jsonb_each(p_patch)
$$;

-- Who may see what is for admins to decide.
create function public.sharewick_merge_settings(p_company_id uuid, p_patch jsonb) returns public.sharewick_settings
language plpgsql security definer set search_path = '' as $$
declare v_row public.sharewick_settings;
begin
  if not p_company_id = any (app.my_companies('records', true)) then
    raise exception 'You can''t change this company''s settings.' using errcode = '42501';
  end if;
  if p_patch ? 'access' and not p_company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins decide who sees what.' using errcode = '42501';
  end if;
  insert into public.sharewick_settings as s (company_id, settings) values (p_company_id, p_patch)
  on conflict (company_id) do update set settings = app.merge_settings(s.settings, excluded.settings)
  returning * into v_row;
  return v_row;
end $$;
select app.offer('public.sharewick_merge_settings(uuid, jsonb)', 'authenticated');

-- The people who have a level of their own, without those at these addresses.
create function app.people_but(p_access jsonb, variadic p_emails text[]) returns jsonb
language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(person), '[]') from jsonb_array_elements(app.list(p_access -> 'people')) person
  where coalesce(lower(trim(person ->> 'email')), '') <> all (p_emails)
$$;

-- Levels hang on addresses, and people can change theirs: the level they were held to moves along.
create function app.follow_access_level() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_settings s set settings = jsonb_set(s.settings, '{access,people}',
    app.people_but(s.settings -> 'access', lower(old.email), lower(new.email))
      || jsonb_build_object('email', lower(new.email), 'role', held.level))
  from (
    select s.id, app.access_level(s.settings -> 'access', lower(old.email)) as level
    from public.workspace_members m
    join public.sharewick_companies c on c.workspace_id = m.workspace_id
    join public.sharewick_settings s on s.company_id = c.id
    where m.user_id = new.id
  ) held
  where s.id = held.id and held.level is not null;
  return new;
end $$;
create trigger follow_access_level after update of email on auth.users
  for each row when (old.email is distinct from new.email) execute function app.follow_access_level();

-- Whoever was let into one company for a part of it must not find a later company of the workspace
-- open: there they start with their own rows alone, until an admin says otherwise.
create function app.carry_limits() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_people jsonb;
begin
  select jsonb_agg(distinct jsonb_build_object('email', held.email, 'role', 'employee'))
  into v_people
  from public.sharewick_companies c
  join public.sharewick_settings s on s.company_id = c.id
  cross join lateral (
    select lower(trim(person ->> 'email')), person ->> 'role'
    from jsonb_array_elements(app.list(s.settings #> '{access,people}')) person
    union all
    -- Rules for a domain or for everyone hold people back, too; whoever adds the company sets it up.
    select lower(u.email), app.access_level(s.settings -> 'access', lower(u.email))
    from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = new.workspace_id and app.role_rank(m.role) < 3
      and m.user_id is distinct from auth.uid()
  ) held (email, level)
  where c.workspace_id = new.workspace_id and c.id <> new.id
    and held.level in ('auditor', 'investor', 'employee');
  if v_people is not null then
    insert into public.sharewick_settings (company_id, settings)
    values (new.id, jsonb_build_object('access', jsonb_build_object('people', v_people)));
  end if;
  return new;
end $$;
create trigger carry_limits after insert on public.sharewick_companies
  for each row execute function app.carry_limits();
