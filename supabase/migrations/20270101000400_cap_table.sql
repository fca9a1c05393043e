-- The records of a cap table: who holds what, what may still become shares, and what happened.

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

-- A share class that something still names can't be deleted: the holders, grants and entries would
-- lose what they are about. Archiving keeps it out of the way.
create function app.keep_used_class() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A company that is being deleted takes its classes along.
  if exists (select from public.sharewick_companies where id = old.company_id) and (
    exists (select from public.sharewick_shareholders where share_class_id = old.id)
    or exists (select from public.sharewick_option_grants where share_class_id = old.id)
    or exists (select from public.sharewick_warrants where share_class_id = old.id)
    or exists (select from public.sharewick_transactions where share_class_id = old.id)
    or exists (select from public.sharewick_funding_rounds
      where share_class_id = old.id or pool_target_share_class_id = old.id)
  ) then
    raise exception 'The class "%" is in use. Archive it instead.', old.name using errcode = '23503';
  end if;
  return old;
end $$;
create trigger keep_used before delete on public.sharewick_share_classes
  for each row execute function app.keep_used_class();
