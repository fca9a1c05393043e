-- Contracts, with all that belongs to them.

create table public.pactora_settings (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  key text not null check (key ~ '^[a-z]+\.[A-Za-z]{1,60}$'),
  value jsonb not null check (length(value::text) <= 2000),
  primary key (workspace_id, key)
);

create table app.pactora_numbers (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  last int not null default 1
);

create table public.pactora_contracts (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  owner_id uuid default auth.uid() references auth.users (id) on delete set null,
  title text not null check (trim(title) <> '' and length(title) <= 500),
  description text check (length(description) <= 20000),
  contract_type text not null default 'custom' check (contract_type ~ '^[a-z][a-z0-9_]{0,59}$'),
  status text not null default 'draft' check (status in ('draft', 'negotiation', 'pending_approval', 'approved', 'pending_signature', 'signed',
    'active', 'renewed', 'expired', 'terminated', 'cancelled')),
  priority text not null default 'medium' check (priority in ('critical', 'high', 'medium', 'low')),
  department text check (length(department) <= 200),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  custom_fields jsonb not null default '{}' check (jsonb_typeof(custom_fields) = 'object' and length(custom_fields::text) <= 200000),
  value numeric check (value >= 0 and value < 1e15),
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  effective_date date check (effective_date between '1900-01-01' and '2999-12-31'),
  expiration_date date check (expiration_date between '1900-01-01' and '2999-12-31'),
  execution_date date check (execution_date between '1900-01-01' and '2999-12-31'),
  -- The last day on which somebody can say that it shall not go on.
  renewal_notice_date date check (renewal_notice_date between '1890-01-01' and '2999-12-31'),
  notice_period_days int check (notice_period_days between 0 and 3650),
  auto_renew boolean not null default false,
  renewal_terms text check (length(renewal_terms) <= 2000),
  jurisdiction text check (length(jurisdiction) <= 500),
  governing_law text check (length(governing_law) <= 500),
  contract_number text check (length(contract_number) <= 100),
  risk_score int not null default 0 check (risk_score between 0 and 100),
  ai_summary text check (length(ai_summary) <= 20000),
  -- Without this, nobody has judged its risk yet, and 0 says nothing.
  analyzed_at timestamptz,
  archived_at timestamptz,
  -- It tells what somebody earns.
  is_personal boolean not null default false,
  -- Counts changes of what people approve and sign: text, value, dates, terms and parties.
  revision int not null default 1,
  agreement_id uuid references public.inkseal_documents (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.pactora_contracts (workspace_id, created_at desc, id);
create index on public.pactora_contracts (workspace_id, expiration_date, id);
create index on public.pactora_contracts (workspace_id, contract_number);
create index on public.pactora_contracts (agreement_id) where agreement_id is not null;
create index on public.pactora_contracts (owner_id) where owner_id is not null;
create index on public.pactora_contracts (created_by) where created_by is not null;
create index on public.pactora_contracts (id) where is_personal;

create table public.pactora_parties (
  id uuid primary key default gen_random_uuid(),
  contract_id uuid not null references public.pactora_contracts (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  company text check (length(company) <= 300),
  email text check (length(email) <= 320),
  role text not null default 'counterparty' check (role ~ '^[a-z][a-z0-9_]{0,59}$'),
  -- Their turn to sign.
  sequence int not null default 1 check (sequence between 0 and 1000),
  signing_status text not null default 'pending' check (signing_status in ('pending', 'notified', 'viewed', 'signed', 'declined')),
  viewed_at timestamptz,
  signed_at timestamptz,
  signer_id uuid references public.inkseal_signers (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.pactora_parties (contract_id, sequence, created_at);
create index on public.pactora_parties (signer_id) where signer_id is not null;

create table public.pactora_attachments (
  id uuid primary key default gen_random_uuid(),
  contract_id uuid not null references public.pactora_contracts (id) on delete cascade,
  file_name text not null check (trim(file_name) <> '' and length(file_name) <= 500),
  file_type text check (length(file_type) <= 200),
  file_size bigint check (file_size >= 0),
  -- Below "<workspace>/pactora/", in the contract's own folder.
  file_key text not null check (starts_with(file_key, contract_id || '/') and file_key !~ '(^|/)\.{0,2}(/|$)' and length(file_key) <= 1000),
  -- "contract" is the contract itself, where it came as a file; "signed" the scan of a signed paper.
  kind text not null default 'file' check (kind in ('file', 'contract', 'signed')),
  uploaded_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.pactora_attachments (contract_id, created_at desc);
create index on public.pactora_attachments (uploaded_by) where uploaded_by is not null;

create table public.pactora_template_categories (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text check (length(description) <= 2000),
  icon text check (length(icon) <= 20),
  position double precision not null default extract(epoch from now()),
  created_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.pactora_template_categories (workspace_id, position);

create table public.pactora_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 2000),
  category_id uuid,
  contract_type text not null default 'custom' check (contract_type ~ '^[a-z][a-z0-9_]{0,59}$'),
  -- The names of what its text leaves open.
  variables jsonb not null default '[]' check (jsonb_typeof(variables) = 'array' and length(variables::text) <= 100000),
  clause_ids uuid[] not null default '{}',
  is_active boolean not null default true,
  usage_count int not null default 0,
  version int not null default 1,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id),
  foreign key (category_id, workspace_id) references public.pactora_template_categories (id, workspace_id) on delete set null (category_id)
);
create index on public.pactora_templates (workspace_id, updated_at desc);
create index on public.pactora_templates (category_id) where category_id is not null;

create table public.pactora_clauses (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  title text not null check (trim(title) <> '' and length(title) <= 500),
  body text not null default '' check (length(body) <= 100000),
  clause_type text not null default 'custom' check (clause_type ~ '^[a-z][a-z0-9_]{0,59}$'),
  risk_level text not null default 'none' check (risk_level in ('critical', 'high', 'medium', 'low', 'none')),
  is_standard boolean not null default false,
  is_fallback boolean not null default false,
  jurisdiction_tags text[] not null default '{}',
  contract_id uuid,
  is_library boolean not null generated always as (contract_id is null) stored,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (contract_id, workspace_id) references public.pactora_contracts (id, workspace_id) on delete cascade
);
create index on public.pactora_clauses (workspace_id, clause_type, title, id);
create index on public.pactora_clauses (contract_id) where contract_id is not null;

create table public.pactora_approval_chains (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 2000),
  steps jsonb not null default '[]' check (length(steps::text) <= 100000),
  trigger_rules jsonb not null default '{}' check (jsonb_typeof(trigger_rules) = 'object' and length(trigger_rules::text) <= 10000),
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pactora_approval_chains (workspace_id, created_at desc);

create table public.pactora_approvals (
  id uuid primary key default gen_random_uuid(),
  contract_id uuid not null references public.pactora_contracts (id) on delete cascade,
  approver_id uuid not null references auth.users (id) on delete cascade,
  chain_id uuid references public.pactora_approval_chains (id) on delete set null,
  sequence int not null default 1,
  due_date date,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected', 'changes_requested', 'delegated', 'escalated', 'lapsed')),
  -- The contract's revision that it is about.
  revision int not null default 1,
  comments text check (length(comments) <= 10000),
  requested_by uuid default auth.uid() references auth.users (id) on delete set null,
  decided_at timestamptz,
  delegated_to uuid references auth.users (id) on delete set null,
  delegated_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.pactora_approvals (contract_id, created_at desc);
create index on public.pactora_approvals (approver_id, status);

create table public.pactora_obligations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  contract_id uuid not null,
  title text not null check (trim(title) <> '' and length(title) <= 500),
  description text check (length(description) <= 20000),
  obligation_type text not null default 'custom' check (obligation_type ~ '^[a-z][a-z0-9_]{0,59}$'),
  due_date date check (due_date between '1900-01-01' and '2999-12-31'),
  priority text not null default 'medium' check (priority in ('critical', 'high', 'medium', 'low')),
  owner_id uuid references auth.users (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  status text not null default 'upcoming' check (status in ('upcoming', 'in_progress', 'overdue', 'completed', 'waived')),
  completed_at timestamptz,
  ai_extracted boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (contract_id, workspace_id) references public.pactora_contracts (id, workspace_id) on delete cascade
);
create index on public.pactora_obligations (workspace_id, due_date, id);
create index on public.pactora_obligations (contract_id, due_date);
create index on public.pactora_obligations (owner_id) where owner_id is not null;

create table public.pactora_playbooks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 5000),
  contract_types text[] not null default '{}',
  positions jsonb not null default '[]' check (jsonb_typeof(positions) = 'array' and length(positions::text) <= 500000),
  is_active boolean not null default true,
  approved_by uuid references auth.users (id) on delete set null,
  approved_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.pactora_playbooks (workspace_id, updated_at desc);

create table public.pactora_negotiation_rounds (
  id uuid primary key default gen_random_uuid(),
  contract_id uuid not null,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  round_number int not null,
  title text not null check (length(title) <= 500),
  initiated_by uuid default auth.uid() references auth.users (id) on delete set null,
  notes text check (length(notes) <= 20000),
  status text not null default 'open' check (status in ('open', 'agreed', 'rejected', 'withdrawn')),
  closed_at timestamptz,
  created_at timestamptz not null default now(),
  unique (contract_id, round_number),
  unique (id, contract_id),
  foreign key (contract_id, workspace_id) references public.pactora_contracts (id, workspace_id) on delete cascade
);
create index on public.pactora_negotiation_rounds (workspace_id);

create table public.pactora_redlines (
  id uuid primary key default gen_random_uuid(),
  round_id uuid not null,
  contract_id uuid not null references public.pactora_contracts (id) on delete cascade,
  clause_id uuid references public.pactora_clauses (id) on delete set null,
  change_type text not null default 'modification' check (change_type ~ '^[a-z][a-z0-9_]{0,59}$'),
  original_text text check (length(original_text) <= 100000),
  proposed_text text check (length(proposed_text) <= 100000),
  comment text check (length(comment) <= 20000),
  proposed_by text not null default 'internal' check (length(proposed_by) <= 300),
  party_side text not null default 'ours' check (party_side in ('ours', 'theirs')),
  severity text not null default 'medium' check (length(severity) <= 60),
  status text not null default 'pending' check (status in ('pending', 'accepted', 'rejected')),
  resolved_at timestamptz,
  resolved_by uuid references auth.users (id) on delete set null,
  position int not null default 0,
  created_at timestamptz not null default now(),
  foreign key (round_id, contract_id) references public.pactora_negotiation_rounds (id, contract_id) on delete cascade
);
create index on public.pactora_redlines (round_id, position, created_at);
create index on public.pactora_redlines (contract_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.my_part_contracts() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.pactora_contracts c
  where c.workspace_id = any ((select app.my_workspaces())::uuid[]) and c.id in (
    select contract_id from public.pactora_approvals where approver_id = auth.uid()
    union select p.id from public.pactora_contracts p join public.inkseal_signers s on s.document_id = p.agreement_id
    where p.is_personal and lower(s.email) = (select app.my_email()) and (select app.has_proven_address()))
$$;

create or replace function app.my_closed_contracts() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.pactora_contracts
  where is_personal and workspace_id = any ((select app.my_workspaces())::uuid[])
    and created_by is distinct from auth.uid() and owner_id is distinct from auth.uid()
    and workspace_id <> all ((select app.my_pay_workspaces('payroll.view'))::uuid[])
    and id <> all ((select app.my_part_contracts())::uuid[])
$$;

create or replace function app.open_contracts(p_ids uuid[], p_write boolean default false) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.pactora_contracts
  where id = any (p_ids) and id <> all ((select app.my_closed_contracts())::uuid[]) and (
    workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
    or is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[])
    or not p_write and id = any ((select app.my_part_contracts())::uuid[]))
$$;

create or replace function app.protect_on_contract(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_read constant text := 'contract_id in (select id from public.pactora_contracts)';
  v_write constant text := 'contract_id in (select id from public.pactora_contracts
    where workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
      or is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[]))';
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
end $$;

create or replace function app.pactora_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  with asked as (select app.as_id(split_part(path, '/', 1)) as workspace_id, app.as_id(split_part(path, '/', 3)) as contract_id, path from unnest(p_paths) path)
  select not exists (
      select from asked a left join public.pactora_contracts c
        on c.id = a.contract_id and c.workspace_id = a.workspace_id and c.id = any (app.open_contracts(array(select contract_id from asked), p_write))
      where c.id is null)
    and not (p_write and exists (
      select from asked a join public.pactora_attachments f on f.contract_id = a.contract_id
      where a.path = a.workspace_id || '/pactora/' || f.file_key))
$$;

create or replace function app.my_template_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from unnest(app.my_workspaces('editor')) id
  where id = any (app.my_workspaces('admin')) or app.pactora_setting(id, 'perm.restrictTemplateEditing') is distinct from 'true'
$$;

create or replace function app.pactora_complete_contract() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.is_personal := new.is_personal or new.contract_type = 'employment';
  new.title := trim(new.title);
  if tg_op = 'INSERT' then
    new.contract_number := coalesce(nullif(trim(new.contract_number), ''), app.pactora_next_number(new.workspace_id));
    new.revision := 1;
    if new.renewal_notice_date is null then
      new.renewal_notice_date := new.expiration_date - new.notice_period_days;
    end if;
    return new;
  end if;
  -- Renewals, calendar and reminders go by the last day for notice, which moves with the term unless it is written itself.
  if new.renewal_notice_date is not distinct from old.renewal_notice_date
    and (new.expiration_date, new.notice_period_days) is distinct from (old.expiration_date, old.notice_period_days)
  then
    new.renewal_notice_date := new.expiration_date - new.notice_period_days;
  end if;
  -- What people approve and sign: another number means another contract.
  new.revision := greatest(new.revision, old.revision) + (app.pactora_terms(new) is distinct from app.pactora_terms(old))::int;
  new.updated_at := now();
  return new;
end $$;

create or replace function app.pactora_terms(p_contract public.pactora_contracts) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_array(p_contract.value, p_contract.currency, p_contract.effective_date, p_contract.expiration_date,
    p_contract.notice_period_days, p_contract.auto_renew, p_contract.renewal_terms, p_contract.jurisdiction, p_contract.governing_law)
$$;

create or replace function app.pactora_revise_contract(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts set revision = revision + 1 where id = any (p_ids)
$$;

create or replace function app.pactora_follow_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_revise_contract(array[new.contract_id, old.contract_id]);
  return null;
end $$;

create or replace function app.pactora_next_number(p_workspace_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_prefix constant text := coalesce(nullif(trim(app.pactora_setting(p_workspace_id, 'general.prefix')), ''), 'PAC');
  v_last int;
  v_number text;
begin
  loop
    insert into app.pactora_numbers as n (workspace_id) values (p_workspace_id)
    on conflict (workspace_id) do update set last = n.last + 1 returning last into v_last;
    v_number := v_prefix || '-' || lpad(v_last::text, greatest(3, length(v_last::text)), '0');
    exit when not exists (select from public.pactora_contracts where workspace_id = p_workspace_id and contract_number = v_number);
  end loop;
  return v_number;
end $$;

create or replace function app.pactora_tell_of_contracts() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if tg_op = 'INSERT' then
    for v in select array_agg(n::public.pactora_contracts) as told, owner_id from new_rows n group by workspace_id, owner_id loop
      perform app.happened(v.told, 'created', array[v.owner_id]);
    end loop;
  elsif tg_op = 'DELETE' then
    for v in
      select array_agg(o::public.pactora_contracts) as told, owner_id from old_rows o
      where exists (select from public.workspaces where id = o.workspace_id) group by workspace_id, owner_id
    loop
      perform app.happened(v.told, 'deleted', array[v.owner_id], '{"place": "audit"}');
    end loop;
    -- Whoever reads what remains of the log may never have seen what somebody earned.
    update public.history h set details = '{}', record_title = 'Employment contract ' || coalesce(o.contract_number, '')
    from old_rows o where o.is_personal and h.record_id = o.id and h.record_table = 'pactora_contracts';
  else
    for v in
      select array_agg(n::public.pactora_contracts order by n.id) as told, n.owner_id, e.event, e.details
      from new_rows n join old_rows o using (id) cross join lateral (
        select case
            when n.status <> o.status then 'status_changed'
            when n.archived_at is not null and o.archived_at is null then 'archived'
            when n.archived_at is null and o.archived_at is not null then 'restored'
            else 'changed' end as event,
          case when n.status <> o.status then jsonb_build_object('from', o.status, 'to', n.status) else '{}' end || app.changes(
            o::public.pactora_contracts, n::public.pactora_contracts, 'title', 'description', 'contract_type', 'status', 'priority', 'department',
            'value', 'currency', 'effective_date', 'expiration_date', 'renewal_notice_date', 'notice_period_days', 'auto_renew', 'renewal_terms',
            'jurisdiction', 'governing_law', 'contract_number', 'owner_id', 'tags') as details) e
      where e.details -> 'changes' <> '{}' or e.event <> 'changed'
      group by n.workspace_id, n.owner_id, e.event, e.details
    loop
      -- Without changes to list, app.happened takes nothing to have happened.
      perform app.happened(v.told, v.event, array[v.owner_id], case v.details -> 'changes' when '{}' then v.details - 'changes' else v.details end);
    end loop;
  end if;
  return null;
end $$;

create or replace function app.pactora_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare v public.pactora_contracts;
begin
  select * into v from public.pactora_contracts where id = p_record_id;
  case p_action
    when 'tag_contract' then perform public.change_tags('pactora_contracts', array[p_record_id], p_settings ->> 'tag');
    when 'archive_contract' then
      perform app.change_by_rule('public.pactora_contracts', p_record_id, jsonb_build_object('archived_at', now()));
    when 'send_notification' then
      perform app.notify(v, 'rule', array[app.first_here(v.workspace_id, v.owner_id, v.created_by)],
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', to_jsonb(v) || p_details)));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.pactora_setting(p_workspace_id uuid, p_key text) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select value #>> '{}' from public.pactora_settings where workspace_id = p_workspace_id and key = p_key),
    app.setting_defaults() #>> (array['pactora'] || string_to_array(p_key, '.')))
$$;

create or replace function app.setting_defaults() returns jsonb
language sql immutable set search_path = '' as $$
  select '{
  "fiscora": {
    "onboarding": {
      "version": 1,
      "answers": {
        "businessKind": "services",
        "tracksInventory": false,
        "runsPayroll": false,
        "usesProjects": false,
        "multiCurrency": false,
        "sendsEstimates": false,
        "usesPurchaseOrders": false,
        "teamSize": "solo",
        "wantsPortal": false
      }
    },
    "locale": {
      "number_format": "1,234.56",
      "currency_position": "prefix",
      "negative_style": "minus",
      "date_format": "MM/dd/yyyy",
      "time_format": "h:mm a",
      "first_day_of_week": 1,
      "language": "system",
      "timezone": "UTC",
      "working_days": [
        1,
        2,
        3,
        4,
        5
      ],
      "rtl_preview": false
    },
    "preferences": {
      "rounding": "half_up"
    },
    "invoicing": {
      "payment_terms_days": 14,
      "default_tax_rate": 0,
      "late_fee_enabled": false,
      "late_fee_basis": "percent",
      "late_fee_value": 1.5,
      "late_fee_grace_days": 3
    },
    "accounting_policy": {
      "basis": "accrual",
      "period_lock_strength": "soft",
      "period_lock_override_roles": [
        "owner",
        "admin"
      ],
      "retained_earnings_account": "3900",
      "rounding_account": "8900",
      "suspense_account": "1090",
      "auto_post_threshold": 0,
      "approval_required_over": 5000,
      "approval_enabled": false,
      "opening_balances_locked": false,
      "dimensions": [
        {
          "id": "class",
          "key": "class",
          "label": "Class",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "location",
          "key": "location",
          "label": "Location",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "project",
          "key": "project",
          "label": "Project",
          "required_on": [],
          "enabled": false
        }
      ]
    },
    "default_accounts": {},
    "banking": {
      "default_clearing_account": "1090",
      "default_fee_account": "6800",
      "default_interest_income_account": "7100",
      "default_interest_expense_account": "8100",
      "default_rounding_account": "8900",
      "statement_format": "auto",
      "csv_date_column": "Date",
      "csv_amount_column": "Amount",
      "csv_description_column": "Description",
      "csv_invert_amount": false,
      "ofx_strict_mode": false,
      "reconciliation_tolerance_amount": 0.05,
      "reconciliation_tolerance_days": 2,
      "match_confidence_threshold": 80,
      "auto_match_enabled": true,
      "rules": []
    },
    "fx": {
      "enabled_currencies": [
        "USD",
        "EUR",
        "GBP"
      ],
      "fx_provider": "ecb",
      "refresh_cadence": "daily",
      "rounding": "half_up",
      "rounding_precision": 2,
      "realized_gain_account": "7300",
      "realized_loss_account": "8300",
      "unrealized_gain_account": "7310",
      "unrealized_loss_account": "8310",
      "revaluation_enabled": false,
      "revaluation_cadence": "monthly",
      "revaluation_day": 1,
      "manual_rates": {}
    },
    "tax": {
      "registrations": [],
      "reverse_charge": false,
      "withholding_enabled": false,
      "withholding_rate": 0,
      "place_of_supply": "destination",
      "filing_frequency": "quarterly",
      "prices_include_tax": false
    },
    "einvoicing": {
      "regime": "",
      "vatNumber": "",
      "sellerName": ""
    },
    "automation": {
      "rules": [],
      "alerts": [],
      "schedules": []
    },
    "integrations": {
      "bank_feeds": [
        {
          "id": "plaid",
          "name": "Plaid",
          "status": "disconnected"
        },
        {
          "id": "yodlee",
          "name": "Yodlee",
          "status": "disconnected"
        },
        {
          "id": "truelayer",
          "name": "TrueLayer",
          "status": "disconnected"
        }
      ],
      "gateways": [
        {
          "id": "stripe",
          "name": "Stripe",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paddle",
          "name": "Paddle",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paypal",
          "name": "PayPal",
          "enabled": false,
          "default_for": []
        }
      ],
      "cross_apps": [
        {
          "id": "daymark",
          "label": "Daymark - book payment reminders",
          "enabled": true
        },
        {
          "id": "postara",
          "label": "Postara - send branded emails",
          "enabled": true
        },
        {
          "id": "inkseal",
          "label": "Inkseal - sign quotes and contracts",
          "enabled": false
        },
        {
          "id": "pactora",
          "label": "Pactora - attach engagement letters",
          "enabled": false
        },
        {
          "id": "crewden",
          "label": "Crewden - sync employees and payroll",
          "enabled": false
        }
      ],
      "storage_backend": "s3"
    },
    "ai": {
      "enabled": true,
      "default_model": "google/gemini-2.5-flash",
      "surfaces": {
        "categorisation": true,
        "receipt_ocr": true,
        "anomaly_detection": true,
        "narrative_reports": false,
        "search": true,
        "forecasting": false,
        "suggested_journals": false
      },
      "auto_apply_threshold": 0.85,
      "data_sharing": "anonymised",
      "retention_days": 30,
      "per_user_optout": true,
      "custom_instructions": ""
    },
    "data": {
      "backup": {
        "enabled": false,
        "frequency": "weekly",
        "hour": 2,
        "destination": "s3",
        "encrypt": true,
        "retain_count": 8
      },
      "retention": {
        "enabled": false,
        "documents_years": 7,
        "journals_years": 10,
        "audit_log_days": 365,
        "attachments_years": 7,
        "auto_purge": false
      },
      "gdpr": {
        "data_region": "auto",
        "allow_data_export_self_serve": true,
        "allow_deletion_self_serve": false
      }
    },
    "notifications": {
      "channels": {
        "in_app": {
          "enabled": true,
          "target": ""
        },
        "email": {
          "enabled": true,
          "target": ""
        },
        "browser_push": {
          "enabled": false,
          "target": ""
        },
        "mobile_push": {
          "enabled": false,
          "target": ""
        },
        "slack": {
          "enabled": false,
          "target": ""
        },
        "teams": {
          "enabled": false,
          "target": ""
        }
      },
      "events": {
        "invoice.paid": {
          "in_app": true,
          "email": false
        },
        "invoice.overdue": {
          "in_app": true,
          "email": true
        },
        "bill.due": {
          "in_app": true,
          "email": false
        },
        "bill.approved": {
          "in_app": true,
          "email": false
        },
        "low_stock": {
          "in_app": true,
          "email": false
        },
        "reconciliation.drift": {
          "in_app": true,
          "email": false
        },
        "approval.requested": {
          "in_app": true,
          "email": true
        },
        "payroll.run": {
          "in_app": true,
          "email": false
        },
        "period.closing": {
          "in_app": true,
          "email": false
        },
        "report.ready": {
          "in_app": true,
          "email": false
        },
        "tax.filing_due": {
          "in_app": true,
          "email": false
        }
      },
      "quiet_hours": {
        "enabled": false,
        "start": "21:00",
        "end": "07:00"
      },
      "digest": {
        "enabled": false,
        "frequency": "weekly",
        "day_of_week": 1,
        "hour": 8
      },
      "escalations": []
    }
  },
  "heraldo": {
    "campaign_sent": {
      "email": true,
      "in_app": true
    },
    "campaign_scheduled": {
      "email": false,
      "in_app": true
    },
    "campaign_failed": {
      "email": true,
      "in_app": true
    },
    "new_subscriber": {
      "email": false,
      "in_app": true
    },
    "subscriber_unsubscribed": {
      "email": false,
      "in_app": true
    },
    "subscriber_milestone": {
      "email": true,
      "in_app": true
    },
    "bounce_threshold": {
      "email": true,
      "in_app": true
    },
    "complaint_threshold": {
      "email": true,
      "in_app": true
    },
    "reputation_drop": {
      "email": true,
      "in_app": true
    },
    "automation_error": {
      "email": true,
      "in_app": true
    },
    "automation_completed": {
      "email": false,
      "in_app": true
    },
    "weekly_digest": {
      "email": true,
      "in_app": false
    },
    "monthly_report": {
      "email": true,
      "in_app": false
    }
  },
  "sharewick": {
    "snapshots": {
      "autoOnRoundClose": true,
      "autoOnGrantExercise": false,
      "maxRetention": 100,
      "labelFormat": "{event}, {date}"
    },
    "valuation_expiry": {
      "enabled": true,
      "email_admins": false,
      "windows": [
        90,
        30
      ]
    }
  },
  "dealwright": {
    "dealRotDays": 14,
    "currency": "USD",
    "winReasons": [
      "Best value proposition",
      "Strong relationship",
      "Superior product fit",
      "Competitive pricing",
      "Fast implementation"
    ],
    "lossReasons": [
      "Price too high",
      "Went with competitor",
      "Budget cut / no budget",
      "Timing not right",
      "Requirements changed",
      "No decision made",
      "Champion left company"
    ],
    "goals": [],
    "emailTemplates": [],
    "automations": [],
    "smartReminders": [
      {
        "id": "rem-inactivity-7",
        "name": "7-Day Inactivity Alert",
        "enabled": true,
        "type": "inactivity",
        "inactivityDays": 7,
        "notificationMessage": "No activity for 7 days — follow up!"
      },
      {
        "id": "rem-close-3",
        "name": "3 Days Before Close",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 3,
        "closeDateDirection": "before",
        "notificationMessage": "Deal closing in 3 days!"
      },
      {
        "id": "rem-overdue",
        "name": "Overdue Deal Alert",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 1,
        "closeDateDirection": "after",
        "notificationMessage": "Deal is past expected close date!"
      }
    ],
    "followUpSequences": [],
    "customTemplates": [],
    "playbooks": []
  },
  "pactora": {
    "general": {
      "prefix": "PAC",
      "brandColor": "",
      "showLogo": true
    },
    "notif": {
      "contractCreated": false,
      "contractSigned": true,
      "approvalRequired": true,
      "obligationDue": true,
      "contractExpiring": true,
      "amendmentRequested": true,
      "expirationWarningDays": "30",
      "obligationReminderDays": "7",
      "renewalReminderDays": "30",
      "dailyDigest": false,
      "weeklyReport": false
    },
    "perm": {
      "requireApprovalForExecution": true,
      "dualSignature": false,
      "dualSignatureFrom": "100000",
      "restrictTemplateEditing": false,
      "dataRetentionDays": ""
    }
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.

select app.protect_workspace('public.pactora_settings', 'viewer', 'admin');

select app.lock_table('public.pactora_contracts'), app.keep_in_workspace('public.pactora_contracts');
create policy of_agreements on public.pactora_contracts to authenticated
  using (workspace_id = any ((select app.my_agreement_workspaces())::uuid[]));
create policy hiring on public.pactora_contracts to authenticated
  using (is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[]));
create policy of_part on public.pactora_contracts for select to authenticated
  using (id = any ((select app.my_part_contracts())::uuid[]));
create policy personal on public.pactora_contracts as restrictive to authenticated
  using (not is_personal or id <> all ((select app.my_closed_contracts())::uuid[]));
-- What the database counts and signing says.
revoke insert, update on public.pactora_contracts from authenticated;
grant insert (id, workspace_id, created_by, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields, value,
    currency, effective_date, expiration_date, execution_date, renewal_notice_date, notice_period_days, auto_renew, renewal_terms, jurisdiction,
    governing_law, contract_number, risk_score, ai_summary, analyzed_at, archived_at, is_personal),
  update (owner_id, title, description, contract_type, status, priority, department, tags, custom_fields, value,
    currency, effective_date, expiration_date, execution_date, renewal_notice_date, notice_period_days, auto_renew, renewal_terms, jurisdiction,
    governing_law, contract_number, risk_score, ai_summary, analyzed_at, archived_at, is_personal)
  on public.pactora_contracts to authenticated;

select app.protect_on_contract('public.pactora_parties'), app.protect_on_contract('public.pactora_attachments'),
  app.protect_on_contract('public.pactora_obligations'), app.protect_on_contract('public.pactora_negotiation_rounds'),
  app.protect_on_contract('public.pactora_redlines'), app.protect_on_contract('public.pactora_approvals');
select app.keep_in_workspace('public.pactora_obligations'), app.keep_in_workspace('public.pactora_negotiation_rounds');
revoke insert, update on public.pactora_parties from authenticated;
grant insert (id, contract_id, name, company, email, role, sequence), update (name, company, email, role, sequence)
  on public.pactora_parties to authenticated;
revoke update on public.pactora_attachments from authenticated;
-- Requests and decisions are written by functions alone.
revoke insert, update, delete on public.pactora_approvals from authenticated;

select app.protect_workspace('public.pactora_template_categories'), app.protect_workspace('public.pactora_templates'),
  app.protect_workspace('public.pactora_clauses'), app.protect_workspace('public.pactora_playbooks', 'editor', 'editor'),
  -- Whoever writes a chain says who approves.
  app.protect_workspace('public.pactora_approval_chains', 'viewer', 'admin');
create policy left_to_admins on public.pactora_templates as restrictive for insert to authenticated
  with check (workspace_id = any ((select app.my_template_workspaces())::uuid[]));
create policy left_to_admins_changed on public.pactora_templates as restrictive for update to authenticated
  using (workspace_id = any ((select app.my_template_workspaces())::uuid[]));
create policy left_to_admins_removed on public.pactora_templates as restrictive for delete to authenticated
  using (workspace_id = any ((select app.my_template_workspaces())::uuid[]));
create policy of_contract on public.pactora_clauses as restrictive to authenticated
  using (contract_id is null or contract_id in (select id from public.pactora_contracts));

select app.touches('public.pactora_templates'), app.touches('public.pactora_clauses'), app.touches('public.pactora_approval_chains'),
  app.touches('public.pactora_obligations'), app.touches('public.pactora_playbooks');

create trigger complete before insert or update on public.pactora_contracts
  for each row execute function app.pactora_complete_contract();
create trigger revise after insert or delete or update of name, company, email, role on public.pactora_parties
  for each row execute function app.pactora_follow_parties();

select app.keep_history('public.pactora_contracts', 'pactora', 'contract', 'title', 'contracts/{id}', p_remains => 'admin');
create trigger tell_of_new after insert on public.pactora_contracts referencing new table as new_rows
  for each statement execute function app.pactora_tell_of_contracts();
create trigger tell_of_changed after update on public.pactora_contracts referencing old table as old_rows new table as new_rows
  for each statement execute function app.pactora_tell_of_contracts();
create trigger tell_of_removed after delete on public.pactora_contracts referencing old table as old_rows
  for each statement execute function app.pactora_tell_of_contracts();

select app.open_folder('pactora', 'app.pactora_may_use_files', 'viewer', 'viewer');
select app.open_rules('pactora', 'public.pactora_contracts', 'app.pactora_act', 'automations');
select app.announce('public.pactora_settings', 'public.pactora_contracts', 'public.pactora_parties', 'public.pactora_attachments',
  'public.pactora_template_categories', 'public.pactora_templates', 'public.pactora_clauses', 'public.pactora_approval_chains',
  'public.pactora_approvals', 'public.pactora_obligations', 'public.pactora_playbooks', 'public.pactora_negotiation_rounds', 'public.pactora_redlines');
