-- Setting up finance companies whole, what only their admins read of the settings, and their webhooks.

-- Sets up a company in one piece: its row with its settings, the caller's modules, its accounts, tax rates
-- and numbers, and the entries of one that is there to be looked around in. A second call with the same id,
-- as after an answer that got lost, gives back the company that stands.
--
-- p_accounts: a list of code, name, account_type, sub_type, is_system, description.
-- p_tax_rates: a list of name, rate, tax_class, direction, tax_type, region, is_default.
-- p_entries: entries as app.post_entry takes them, each with its lines, which name their account by code.
create function public.ledgra_set_up_company(
  p_company jsonb, p_accounts jsonb default '[]', p_tax_rates jsonb default '[]', p_modules jsonb default '{}',
  p_entries jsonb default '[]'
) returns public.ledgra_companies language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_companies := jsonb_populate_record(null::public.ledgra_companies, jsonb_strip_nulls(p_company));
  v_id uuid;
  v_entry jsonb;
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

  for v_entry in select value from jsonb_array_elements(p_entries) loop
    perform app.post_entry(v_id, v_entry - '{lines,created_by,overrides_lock}'::text[], (
      select jsonb_agg(line - 'code' || jsonb_build_object('account_id', app.account_by_code(v_id, line ->> 'code')) order by n)
      from jsonb_array_elements(v_entry -> 'lines') with ordinality l (line, n)));
  end loop;

  select * into v from public.ledgra_companies where id = v_id;
  return v;
end $$;
select app.offer('public.ledgra_set_up_company(jsonb, jsonb, jsonb, jsonb, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- what only admins read

-- Parts of a company's settings that say how its books are guarded, or that hold addresses with which
-- anyone could write into a team's channel. The settings column is read by everyone in the company.
create table public.ledgra_admin_settings (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  key text not null check (key in ('security', 'notifications')),
  value jsonb not null default '{}' check (jsonb_typeof(value) = 'object'),
  -- Written by people, read by the backend alone.
  secrets jsonb not null default '{}' check (jsonb_typeof(secrets) = 'object'),
  updated_at timestamptz not null default now(),
  unique (company_id, key)
);
select app.touches('public.ledgra_admin_settings');
select app.protect_finance('public.ledgra_admin_settings', 'admin', 'admin');
select app.only_read('public.ledgra_admin_settings');
select app.hide_columns('public.ledgra_admin_settings', 'secrets');

-- A secret that isn't named stays; one that is null goes.
create function public.ledgra_save_admin_settings(p_company_id uuid, p_key text, p_value jsonb, p_secrets jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'admin');
  insert into public.ledgra_admin_settings as s (company_id, key, value, secrets)
  values (p_company_id, p_key, p_value, jsonb_strip_nulls(p_secrets))
  on conflict (company_id, key) do update
    set value = excluded.value, secrets = jsonb_strip_nulls(s.secrets || p_secrets);
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', jsonb_build_array(p_key)), 'access');
end $$;
select app.offer('public.ledgra_save_admin_settings(uuid, text, jsonb, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- webhooks

create table public.ledgra_webhooks (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  -- Whether an address may be called is decided where it is called.
  url text not null default '',
  secret text check (length(secret) between 16 and 200),
  events text[] not null default '{}',
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (not is_active or url ~* '^https?://\S+$')
);
create index on public.ledgra_webhooks (company_id, created_at desc);
select app.touches('public.ledgra_webhooks');
select app.protect_finance('public.ledgra_webhooks', 'admin', 'admin');
select app.audit_finance('public.ledgra_webhooks', 'webhook', 'access', '{secret}');
select app.open_webhooks('fiscora', 'public.ledgra_webhooks');

-- Tells a company's webhooks, channels and rules of an event. The text is what people read of it:
-- app.tell_finance(company_id, 'invoice.paid', '{"id": "…", "text": "INV-1001 was paid."}').
create function app.tell_finance(p_company_id uuid, p_event text, p_data jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_companies;
begin
  select * into v from public.ledgra_companies where id = p_company_id;
  perform app.tell_webhooks('fiscora', v.workspace_id, p_event, p_data || jsonb_build_object('company_id', v.id),
    jsonb_build_object('company_id', v.id));
  if exists (
    select from public.ledgra_admin_settings
    where company_id = v.id and key = 'notifications' and value -> 'events' ? p_event
  ) or app.list(v.settings #> '{automation,rules}') @> jsonb_build_array(jsonb_build_object('event', p_event, 'enabled', true)) then
    perform public.schedule_work('fiscora-notice',
      jsonb_build_object('company_id', v.id, 'event', p_event, 'text', p_data ->> 'text'), now(), gen_random_uuid()::text);
  end if;
end $$;

create function public.ledgra_test_webhook(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company uuid := (select company_id from public.ledgra_webhooks where id = p_id);
begin
  perform app.require_finance(v_company, 'admin');
  perform app.queue_delivery('fiscora', workspace_id, p_id, 'test', '{"message": "This is a test."}')
  from public.ledgra_companies where id = v_company;
end $$;
select app.offer('public.ledgra_test_webhook(uuid)', 'authenticated');

-- How the latest messages went, for a company's admins, who needn't be admins of the workspace.
create function public.ledgra_webhook_log(p_company_id uuid)
returns table (id uuid, webhook text, event text, status text, status_code integer, error text, created_at timestamptz)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'admin');
  return query select d.id, w.name, d.event, d.status::text, d.status_code, d.error, d.created_at
  from public.ledgra_webhooks w join public.webhook_deliveries d on d.webhook_id = w.id
  where w.company_id = p_company_id order by d.created_at desc limit 50;
end $$;
select app.offer('public.ledgra_webhook_log(uuid)', 'authenticated');

create function app.tell_of_posting() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'journal.posted', jsonb_build_object(
    'id', new.id, 'entry_number', new.entry_number, 'date', new.date, 'description', new.description,
    'text', concat('Entry ', new.entry_number, ' was posted', ': ' || nullif(new.description, ''))));
  return null;
end $$;
create trigger tell_of_posting after update on public.ledgra_journal_entries for each row
  when (new.is_posted and not old.is_posted) execute function app.tell_of_posting();

create function app.tell_of_closing() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'period.closing', jsonb_build_object(
    'through', new.lock_through_date, 'text', format('The books were closed through %s.', new.lock_through_date)));
  return null;
end $$;
create trigger tell_of_closing after insert on public.ledgra_period_locks for each row
  execute function app.tell_of_closing();

-- ---------------------------------------------------------------- what the accounting policy asks of a posting

-- Beside what makes an entry sound: large entries that people write by hand wait for someone who may
-- approve them, and opening balances can be closed.
create function app.follow_accounting_policy() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_policy jsonb;
  v_limit numeric;
begin
  select settings -> 'accounting_policy' into v_policy from public.ledgra_companies where id = new.company_id;
  v_limit := coalesce((v_policy ->> 'approval_required_over')::numeric, 5000);
  if (v_policy ->> 'approval_enabled')::boolean and new.source_type = 'manual' and auth.uid() is not null
    and not new.company_id = any (app.my_finance_companies('accounting.approve'))
    and (select sum(base_debit) from public.ledgra_journal_lines where journal_entry_id = new.id) > v_limit
  then
    raise exception 'Entries over % are posted by someone who may approve them. Save this one as a draft.',
      to_char(v_limit, 'FM999,999,999,990.00') using errcode = '42501';
  end if;
  if (v_policy ->> 'opening_balances_locked')::boolean and exists (
    select from public.ledgra_journal_lines
    where journal_entry_id = new.id and account_id = app.default_account(new.company_id, 'opening_balance_equity'))
  then
    raise exception 'The opening balances are locked by the accounting policy.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger follow_policy before update on public.ledgra_journal_entries for each row
  when (new.is_posted and not old.is_posted) execute function app.follow_accounting_policy();
