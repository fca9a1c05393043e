-- The equity product's records. A company's records follow the workspace role and, on top,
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

-- ---------------------------------------------------------------- who may do what in a company

-- The level that the company's "access" setting gives an address: the person's own entry,
-- else the rule for the address's domain, else the default. Null means no restriction. Of several
-- entries the last one counts, and only a person by name can have full access.
create function app.access_level(p_access jsonb, p_email text) returns text
language sql immutable set search_path = '' as $$
  select coalesce(
    (select value ->> 'role' from jsonb_array_elements(
       case jsonb_typeof(p_access -> 'people') when 'array' then p_access -> 'people' else '[]' end)
       with ordinality
     where lower(trim(value ->> 'email')) = p_email order by ordinality desc limit 1),
    (select value ->> 'role' from jsonb_array_elements(
       case jsonb_typeof(p_access -> 'domainRules') when 'array' then p_access -> 'domainRules' else '[]' end)
       with ordinality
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

create function app.my_companies(p_area text, p_write boolean default false) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}')
  from public.workspace_members m
  join public.sharewick_companies c on c.workspace_id = m.workspace_id
  left join public.sharewick_settings s on s.company_id = c.id
  where m.user_id = auth.uid()
    and (not p_write or app.role_rank(m.role) >= 2)
    and (app.role_rank(m.role) >= 3 or s.settings -> 'access' is null or app.level_allows(
      app.access_level(s.settings -> 'access', (select lower(u.email) from auth.users u where u.id = auth.uid())),
      p_area, p_write))
$$;

create function app.my_managed_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where c.workspace_id = any (app.my_workspaces('admin'))
$$;

create function app.my_email() returns text language sql stable security definer set search_path = '' as $$
  select lower(email) from auth.users where id = auth.uid()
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

create function app.my_member_companies() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.sharewick_companies c
  where c.workspace_id = any (app.my_workspaces())
$$;

select app.protect_workspace('public.sharewick_companies');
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

-- Settings are read by members and written through sharewick_merge_settings alone.
select app.lock_table('public.sharewick_settings');
revoke insert, update, delete on public.sharewick_settings from authenticated;
create policy read on public.sharewick_settings for select to authenticated
  using (company_id = any ((select app.my_member_companies())::uuid[]));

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

-- Levels hang on addresses, and people can change theirs: the level they were held to moves along.
create function app.follow_access_level() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_settings s set settings = jsonb_set(s.settings, '{access,people}', (
    select coalesce(jsonb_agg(value) filter (where lower(trim(value ->> 'email')) not in (lower(old.email), lower(new.email))), '[]')
      || jsonb_build_object('email', lower(new.email), 'role', held.level)
    from jsonb_array_elements(
      case jsonb_typeof(s.settings #> '{access,people}') when 'array' then s.settings #> '{access,people}' else '[]' end)
  ))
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

-- ---------------------------------------------------------------- records

-- A record may only point to records of its own company, so every link carries company_id.
create function app.link(p_table regclass, p_column text, p_target regclass) returns void
language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s add foreign key (%I, company_id) references %s (id, company_id) on delete set null (%I)',
    p_table, p_column, p_target, p_column);
  execute format('create index on %s (%I) where %I is not null', p_table, p_column, p_column);
end $$;

create table public.sharewick_share_classes (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  class_type text not null default 'common' check (class_type in ('common', 'preferred', 'option_pool')),
  authorized_shares bigint not null default 0 check (authorized_shares >= 0),
  issued_shares bigint not null default 0 check (issued_shares >= 0),
  price_per_share numeric check (price_per_share >= 0),
  votes_per_share integer not null default 1 check (votes_per_share >= 0),
  liquidation_preference numeric not null default 1 check (liquidation_preference >= 0),
  participation_type text not null default 'non_participating'
    check (participation_type in ('full', 'capped', 'non_participating')),
  is_participating boolean not null default false,
  participation_cap numeric check (participation_cap >= 0),
  seniority integer not null default 0,
  anti_dilution text not null default 'none',
  original_issue_price numeric check (original_issue_price >= 0),
  conversion_price numeric check (conversion_price >= 0),
  archived_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);

create table public.sharewick_shareholders (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  email text,
  type text not null default 'angel',
  shares bigint not null default 0 check (shares >= 0),
  share_class_id uuid,
  invested_amount numeric check (invested_amount >= 0),
  vesting_start_date date,
  vesting_end_date date,
  cliff_months integer check (cliff_months >= 0),
  notes text,
  archived_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
select app.link('public.sharewick_shareholders', 'share_class_id', 'public.sharewick_share_classes');

create table public.sharewick_funding_rounds (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  status text not null default 'draft' check (status in ('draft', 'open', 'closing', 'closed')),
  round_date date,
  raised_amount numeric not null default 0 check (raised_amount >= 0),
  pre_money_valuation numeric not null default 0 check (pre_money_valuation >= 0),
  post_money_valuation numeric not null default 0 check (post_money_valuation >= 0),
  price_per_share numeric not null default 0 check (price_per_share >= 0),
  shares_issued bigint not null default 0 check (shares_issued >= 0),
  lead_investor text,
  valuation_cap numeric check (valuation_cap >= 0),
  discount_percent numeric check (discount_percent between 0 and 100),
  share_class_id uuid,
  pool_increase_shares bigint not null default 0 check (pool_increase_shares >= 0),
  pool_timing text,
  pool_target_share_class_id uuid,
  notes text,
  archived_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
select app.link('public.sharewick_funding_rounds', 'share_class_id', 'public.sharewick_share_classes');
select app.link('public.sharewick_funding_rounds', 'pool_target_share_class_id', 'public.sharewick_share_classes');

create table public.sharewick_option_grants (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  shareholder_id uuid,
  share_class_id uuid,
  recipient_name text not null check (trim(recipient_name) <> ''),
  recipient_email text,
  grant_date date not null default current_date,
  shares_granted bigint not null check (shares_granted > 0),
  shares_vested bigint not null default 0 check (shares_vested >= 0),
  shares_exercised bigint not null default 0 check (shares_exercised >= 0),
  strike_price numeric not null default 0 check (strike_price >= 0),
  current_fmv numeric check (current_fmv >= 0),
  grant_date_fmv numeric check (grant_date_fmv >= 0),
  status text not null default 'offered' check (status in (
    'offered', 'accepted', 'vesting', 'fully_vested', 'exercised',
    'cancelled', 'canceled', 'expired', 'declined', 'terminated')),
  termination_date date,
  vesting_start_date date,
  vesting_end_date date,
  cliff_months integer check (cliff_months >= 0),
  vesting_period_months integer check (vesting_period_months >= 0),
  vesting_schedule text check (vesting_schedule in ('monthly', 'quarterly', 'annual', 'cliff')),
  exercise_window_days integer check (exercise_window_days >= 0),
  ptt_window_days_override integer check (ptt_window_days_override >= 0),
  expiration_date date,
  exercised_date date,
  accepted_at timestamptz,
  grant_type text check (grant_type in ('iso', 'nso', 'sar', 'rsu', 'rsa')),
  iso_eligible boolean not null default false,
  early_exercise_allowed boolean not null default false,
  single_trigger_pct numeric not null default 0 check (single_trigger_pct between 0 and 100),
  double_trigger_pct numeric not null default 0 check (double_trigger_pct between 0 and 100),
  notes text,
  archived_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id),
  check (shares_exercised <= shares_granted)
);
select app.link('public.sharewick_option_grants', 'shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_option_grants', 'share_class_id', 'public.sharewick_share_classes');

create table public.sharewick_transactions (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  transaction_type text not null,
  shareholder_id uuid,
  from_shareholder_id uuid,
  to_shareholder_id uuid,
  share_class_id uuid,
  round_id uuid,
  shares bigint not null default 0,
  price_per_share numeric,
  total_amount numeric,
  description text,
  performed_by uuid default auth.uid() references auth.users (id) on delete set null,
  reversed_transaction_id uuid,
  instrument_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
comment on column public.sharewick_transactions.instrument_id is 'The SAFE, warrant or grant that the shares came from.';
select app.link('public.sharewick_transactions', 'shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_transactions', 'from_shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_transactions', 'to_shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_transactions', 'share_class_id', 'public.sharewick_share_classes');
select app.link('public.sharewick_transactions', 'round_id', 'public.sharewick_funding_rounds');
select app.link('public.sharewick_transactions', 'reversed_transaction_id', 'public.sharewick_transactions');

create table public.sharewick_vesting_events (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  grant_id uuid,
  vest_date date not null,
  shares bigint not null default 0 check (shares >= 0),
  source text not null default 'manual',
  notes text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (grant_id, company_id) references public.sharewick_option_grants (id, company_id) on delete cascade
);
create index on public.sharewick_vesting_events (grant_id);

create table public.sharewick_safes (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  instrument_type text not null default 'safe' check (instrument_type in ('safe', 'note')),
  instrument_subtype text,
  investor_name text not null check (trim(investor_name) <> ''),
  investor_email text,
  investment_amount numeric not null default 0 check (investment_amount >= 0),
  valuation_cap numeric check (valuation_cap >= 0),
  cap_type text check (cap_type in ('post_money', 'pre_money')),
  discount_percent numeric check (discount_percent between 0 and 100),
  pre_money_valuation numeric,
  post_money_valuation numeric,
  interest_rate numeric check (interest_rate >= 0),
  maturity_date date,
  issue_date date,
  is_mfn boolean not null default false,
  is_pro_rata boolean not null default false,
  status text not null default 'outstanding',
  converted_round_id uuid,
  converted_shares bigint check (converted_shares >= 0),
  converted_price_per_share numeric check (converted_price_per_share >= 0),
  converted_at timestamptz,
  principal_amount numeric check (principal_amount >= 0),
  interest_accrual text check (interest_accrual in ('simple', 'compound')),
  interest_compounding_periods_per_year integer check (interest_compounding_periods_per_year > 0),
  qualified_financing_threshold numeric check (qualified_financing_threshold >= 0),
  notes text,
  archived_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
comment on column public.sharewick_safes.interest_rate is 'A percentage: 8 means eight percent a year.';
select app.link('public.sharewick_safes', 'converted_round_id', 'public.sharewick_funding_rounds');

create table public.sharewick_warrants (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  holder_name text not null check (trim(holder_name) <> ''),
  holder_email text,
  holder_shareholder_id uuid,
  share_class_id uuid,
  linked_round_id uuid,
  linked_safe_id uuid,
  shares bigint not null check (shares > 0),
  strike_price numeric not null default 0 check (strike_price >= 0),
  issue_date date not null default current_date,
  expiration_date date,
  exercise_type text not null default 'cash',
  status text not null default 'outstanding'
    check (status in ('outstanding', 'partially_exercised', 'exercised', 'expired', 'cancelled')),
  shares_exercised bigint not null default 0 check (shares_exercised >= 0),
  exercised_at timestamptz,
  warrant_coverage_percent numeric check (warrant_coverage_percent >= 0),
  notes text,
  archived_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id),
  check (shares_exercised <= shares)
);
select app.link('public.sharewick_warrants', 'holder_shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_warrants', 'share_class_id', 'public.sharewick_share_classes');
select app.link('public.sharewick_warrants', 'linked_round_id', 'public.sharewick_funding_rounds');
select app.link('public.sharewick_warrants', 'linked_safe_id', 'public.sharewick_safes');

create table public.sharewick_board_seats (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  director_name text not null check (trim(director_name) <> ''),
  role text not null default 'director',
  email text,
  appointed_by text,
  committee text,
  is_independent boolean not null default false,
  appointed_date date,
  term_end_date date,
  notes text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.sharewick_snapshots (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  label text not null,
  description text,
  trigger_type text not null default 'manual'
    check (trigger_type in ('manual', 'round_close', 'grant_exercise', 'auto')),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  snapshot_data jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.sharewick_documents (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  title text not null,
  description text,
  category text not null default 'other',
  status text not null default 'draft' check (status in ('draft', 'executed', 'pending_signature', 'archived')),
  file_name text,
  file_url text,
  file_size bigint,
  mime_type text,
  content_hash text,
  shareholder_id uuid,
  round_id uuid,
  grant_id uuid,
  version_number integer not null default 1,
  parent_document_id uuid,
  uploaded_by text default auth.uid()::text,
  executed_date date,
  expiry_date date,
  tags text[] not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id)
);
comment on column public.sharewick_documents.uploaded_by is 'A user id, or an e-mail address for files from outside.';
select app.link('public.sharewick_documents', 'shareholder_id', 'public.sharewick_shareholders');
select app.link('public.sharewick_documents', 'round_id', 'public.sharewick_funding_rounds');
select app.link('public.sharewick_documents', 'grant_id', 'public.sharewick_option_grants');
select app.link('public.sharewick_documents', 'parent_document_id', 'public.sharewick_documents');

create table public.sharewick_notifications (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  type text not null,
  title text not null,
  message text not null default '',
  severity text not null default 'info',
  related_entity_type text,
  related_entity_id uuid,
  metadata jsonb not null default '{}',
  action_url text,
  triggered_at timestamptz not null default now(),
  is_read boolean not null default false,
  is_dismissed boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.sharewick_notifications (company_id, triggered_at desc) where not is_dismissed;

-- Append-only: written with the signed-in user's own id, never changed or removed by anyone.
create table public.sharewick_audit_log (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  entity_type text not null,
  entity_id uuid,
  action text not null,
  summary text,
  before_data jsonb,
  after_data jsonb,
  changed_fields text[] not null default '{}',
  performed_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);

do $$
declare v record;
begin
  for v in select * from (values
    ('sharewick_share_classes', 'ownership', null),
    ('sharewick_shareholders', 'ownership', 'email'),
    ('sharewick_funding_rounds', 'ownership', null),
    ('sharewick_transactions', 'ownership', null),
    ('sharewick_snapshots', 'ownership', null),
    ('sharewick_option_grants', 'people', 'recipient_email'),
    ('sharewick_vesting_events', 'people', null),
    ('sharewick_safes', 'records', 'investor_email'),
    ('sharewick_warrants', 'records', 'holder_email'),
    ('sharewick_board_seats', 'records', null),
    ('sharewick_documents', 'records', null),
    ('sharewick_notifications', 'records', null),
    ('sharewick_audit_log', 'records', null)
  ) as t (name, area, own)
  loop
    perform app.protect_company(('public.' || v.name)::regclass, v.area, v.own);
    execute format('create index on public.%I (company_id, created_at desc, id)', v.name);
    if v.name <> 'sharewick_audit_log' then perform app.touches(('public.' || v.name)::regclass); end if;
  end loop;
end $$;

-- Pages count exactly up to here. Of a larger holding, shares would get lost on the way, and "NaN" is
-- no amount at all.
do $$
declare v record;
begin
  for v in
    select c.oid::regclass as name, a.attname as number from pg_class c join pg_attribute a on a.attrelid = c.oid
    where c.relnamespace = 'public'::regnamespace and c.relname like 'sharewick\_%' and c.relkind = 'r'
      and a.atttypid in ('bigint'::regtype, 'numeric'::regtype)
  loop
    execute format('alter table %s add check (abs(%I) <= 9007199254740991)', v.name, v.number);
  end loop;
end $$;

-- Entries are made now and in one's own name.
revoke insert, update, delete on public.sharewick_audit_log from authenticated;
grant insert (company_id, entity_type, entity_id, action, summary, before_data, after_data, changed_fields, performed_by)
  on public.sharewick_audit_log to authenticated;
create policy as_oneself on public.sharewick_audit_log as restrictive for insert to authenticated
  with check (performed_by = (select auth.uid()));
create policy as_oneself on public.sharewick_transactions as restrictive for insert to authenticated
  with check (performed_by = (select auth.uid()));
create index on public.sharewick_shareholders (company_id, shares desc, id);

-- ---------------------------------------------------------------- classes and holdings agree

-- A class has issued what its holders hold, whatever is written there.
create function app.shares_held(p_class uuid) returns bigint language sql stable set search_path = '' as $$
  select coalesce(sum(shares), 0)::bigint from public.sharewick_shareholders
  where share_class_id = p_class and archived_at is null
$$;
create function app.count_issued() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.issued_shares := app.shares_held(new.id);
  return new;
end $$;
create trigger count_issued before insert or update of issued_shares on public.sharewick_share_classes
  for each row execute function app.count_issued();

-- Whoever changes a holding, the class follows.
create function app.follow_holdings() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_classes uuid[];
begin
  if tg_op = 'INSERT' then
    select array_agg(distinct share_class_id) into v_classes from after_change;
  elsif tg_op = 'DELETE' then
    select array_agg(distinct share_class_id) into v_classes from before_change;
  else
    select array_agg(distinct id) into v_classes
    from (select share_class_id from after_change union select share_class_id from before_change) c (id);
  end if;
  -- Someone who changes other holdings of the class at the same time is waited for, and counted.
  perform from public.sharewick_share_classes where id = any (v_classes) order by id for update;
  update public.sharewick_share_classes set issued_shares = app.shares_held(id)
  where id = any (v_classes) and issued_shares <> app.shares_held(id);
  return null;
end $$;
create trigger follow_added after insert on public.sharewick_shareholders
  referencing new table as after_change for each statement execute function app.follow_holdings();
create trigger follow_changed after update on public.sharewick_shareholders
  referencing old table as before_change new table as after_change
  for each statement execute function app.follow_holdings();
create trigger follow_removed after delete on public.sharewick_shareholders
  referencing old table as before_change for each statement execute function app.follow_holdings();

-- ---------------------------------------------------------------- changes that are easy to overlook

-- Archiving, restoring and moving a holder to another class leave an entry with the signed-in
-- user, whichever screen, import or function made the change.
create function app.log_easily_missed_change() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_type text := tg_argv[0];
  v_new jsonb := to_jsonb(new);
  v_old jsonb := to_jsonb(old);
  v_label text := v_new ->> tg_argv[1];
  v_names text[];
begin
  -- A company that is being deleted empties links on its way out; there is no log left to keep.
  if not exists (select from public.sharewick_companies where id = new.company_id) then return new; end if;
  if (v_old ->> 'archived_at' is null) <> (v_new ->> 'archived_at' is null) then
    insert into public.sharewick_audit_log
      (company_id, entity_type, entity_id, action, summary, before_data, after_data, changed_fields)
    values (
      new.company_id, v_type, new.id, 'update',
      case when v_new ->> 'archived_at' is null then 'Restored ' else 'Archived ' end
        || replace(v_type, '_', ' ') || coalesce(': ' || v_label, ''),
      jsonb_build_object('archived_at', v_old -> 'archived_at'),
      jsonb_build_object('archived_at', v_new -> 'archived_at'),
      array['archived_at']
    );
  end if;
  if v_type = 'shareholder' and v_old ->> 'share_class_id' is distinct from v_new ->> 'share_class_id' then
    select array_agg(coalesce(
      (select c.name from public.sharewick_share_classes c where c.id = id.value::uuid),
      case when id.value is null then 'Unassigned' else 'Unknown class' end) order by id.position)
    into v_names
    from (values (1, v_old ->> 'share_class_id'), (2, v_new ->> 'share_class_id')) as id (position, value);
    insert into public.sharewick_audit_log
      (company_id, entity_type, entity_id, action, summary, before_data, after_data, changed_fields)
    values (
      new.company_id, v_type, new.id, 'update',
      'Reassigned ' || v_label || ': ' || v_names[1] || ' → ' || v_names[2],
      jsonb_build_object('share_class_id', v_old -> 'share_class_id'),
      jsonb_build_object('share_class_id', v_new -> 'share_class_id'),
      array['share_class_id']
    );
  end if;
  return new;
end $$;

create trigger log_change after update of archived_at, share_class_id on public.sharewick_shareholders
  for each row execute function app.log_easily_missed_change('shareholder', 'name');
create trigger log_change after update of archived_at on public.sharewick_share_classes
  for each row execute function app.log_easily_missed_change('share_class', 'name');
create trigger log_change after update of archived_at on public.sharewick_safes
  for each row execute function app.log_easily_missed_change('safe', 'investor_name');
create trigger log_change after update of archived_at on public.sharewick_warrants
  for each row execute function app.log_easily_missed_change('warrant', 'holder_name');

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
