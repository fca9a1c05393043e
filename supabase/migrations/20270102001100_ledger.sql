-- The ledger: accounts, journal entries, numbers and closed periods. Whoever writes, with a function or
-- with plain SQL, an entry is posted only when it balances, and stays as it was posted.

-- Postings of a company go one after another: their numbers have no gaps, and a period closes only after
-- the postings under way. A function that changes other rows before it posts takes the books first.
create function app.lock_books(p_company_id uuid) returns void language sql set search_path = '' as $$
  select pg_advisory_xact_lock(hashtextextended('books ' || p_company_id, 0))
$$;

-- What is deleted along with its company is no change of the books.
create function app.has_finance_company(p_company_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.ledgra_companies where id = p_company_id)
$$;

-- Amounts are booked in cents, or whole where a currency has nothing smaller.
create function app.booked_digits(p_currency text) returns int language sql immutable set search_path = '' as $$
  select case when p_currency = any ('{BIF,CLP,DJF,GNF,ISK,JPY,KMF,KRW,PYG,RWF,UGX,VND,VUV,XAF,XOF,XPF}') then 0 else 2 end
$$;

-- Whatever someone does in a company, they choose among its accounts, tax rates and open days.
create function app.show_to_finance(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy read_in_company on %s for select to authenticated
    using (company_id = any ((select app.my_finance_companies())::uuid[]))', p_table);
end $$;

-- ---------------------------------------------------------------- accounts

create table public.ledgra_accounts (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  code text,
  name text not null check (trim(name) <> '' and length(trim(name)) <= 120),
  account_type text not null check (account_type in ('asset', 'liability', 'equity', 'revenue', 'expense')),
  sub_type text,
  parent_account_id uuid check (parent_account_id <> id),
  is_system boolean not null default false,
  is_active boolean not null default true,
  opening_balance numeric not null default 0,
  position integer not null default 0,
  description text,
  -- Every line on a control account names its contact.
  control_type text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id),
  unique (id, company_id, account_type),
  foreign key (parent_account_id, company_id, account_type)
    references public.ledgra_accounts (id, company_id, account_type)
);
create unique index one_account_per_code on public.ledgra_accounts (company_id, lower(trim(code)))
  where trim(code) <> '';
create index on public.ledgra_accounts (parent_account_id);
select app.touches('public.ledgra_accounts');

create table public.ledgra_company_locks (
  company_id uuid primary key references public.ledgra_companies (id) on delete cascade,
  coa_locked boolean not null default false,
  locked_by uuid references auth.users (id) on delete set null,
  locked_at timestamptz not null default now(),
  reason text not null
);

-- ---------------------------------------------------------------- tax rates

create table public.ledgra_tax_rates (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  -- Percent.
  rate numeric not null default 0 check (rate >= 0),
  tax_class text not null default 'standard',
  direction text not null default 'both' check (direction in ('sales', 'purchases', 'both')),
  tax_type text,
  region text,
  output_account_id uuid,
  input_account_id uuid,
  is_compound boolean not null default false,
  is_default boolean not null default false,
  is_active boolean not null default true,
  position integer not null default 0,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id),
  foreign key (output_account_id, company_id) references public.ledgra_accounts (id, company_id),
  foreign key (input_account_id, company_id) references public.ledgra_accounts (id, company_id)
);
create index on public.ledgra_tax_rates (company_id, position, id);
create index on public.ledgra_tax_rates (output_account_id);
create index on public.ledgra_tax_rates (input_account_id);
select app.touches('public.ledgra_tax_rates');

-- ---------------------------------------------------------------- entries and their lines

create table public.ledgra_journal_entries (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  -- Drawn when the entry is posted, so that a deleted draft leaves no gap.
  entry_number text check (trim(entry_number) <> ''),
  date date not null,
  description text not null default '',
  reference text,
  notes text,
  -- What made the entry. The step tells apart what one record posts, such as the days of a schedule.
  source_type text,
  source_id uuid,
  source_step text not null default '',
  is_posted boolean not null default false,
  posted_at timestamptz,
  is_reconciled boolean not null default false,
  attachments jsonb not null default '[]' check (jsonb_typeof(attachments) = 'array'),
  workflow_status text,
  -- None is the company's own. The rate is what one unit of the company's currency is worth in this one.
  currency text check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  -- Posted into a closed period by someone who may.
  overrides_lock boolean not null default false,
  reversal_id uuid,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, company_id),
  unique (company_id, entry_number),
  foreign key (reversal_id, company_id) references public.ledgra_journal_entries (id, company_id)
);
create index on public.ledgra_journal_entries (company_id, date desc, id);
create index on public.ledgra_journal_entries (source_id);
create index on public.ledgra_journal_entries (reversal_id);
create unique index one_reversal_per_entry on public.ledgra_journal_entries (source_id) where source_type = 'reversal';
create unique index one_posting_per_step on public.ledgra_journal_entries (company_id, source_type, source_id, source_step)
  where is_posted and reversal_id is null;
select app.touches('public.ledgra_journal_entries');

create table public.ledgra_journal_lines (
  id uuid primary key default gen_random_uuid(),
  journal_entry_id uuid not null,
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  position integer not null default 1,
  account_id uuid not null,
  debit numeric not null default 0 check (debit >= 0),
  credit numeric not null default 0 check (credit >= 0),
  -- The same in the company's currency. Gains and losses on exchange have these alone.
  base_debit numeric not null default 0 check (base_debit >= 0),
  base_credit numeric not null default 0 check (base_credit >= 0),
  description text,
  contact_id uuid,
  project_id uuid,
  class_id uuid,
  cost_center_id uuid,
  location_id uuid,
  tax_rate_id uuid,
  tax_amount numeric,
  currency text,
  exchange_rate numeric,
  created_at timestamptz not null default clock_timestamp(),
  constraint one_side check (least(debit, credit) = 0 and least(base_debit, base_credit) = 0),
  foreign key (journal_entry_id, company_id)
    references public.ledgra_journal_entries (id, company_id) on delete cascade,
  foreign key (account_id, company_id) references public.ledgra_accounts (id, company_id),
  foreign key (tax_rate_id, company_id) references public.ledgra_tax_rates (id, company_id)
);
create index on public.ledgra_journal_lines (journal_entry_id, position);
create index on public.ledgra_journal_lines (account_id);
create index on public.ledgra_journal_lines (contact_id) where contact_id is not null;
create index on public.ledgra_journal_lines (tax_rate_id) where tax_rate_id is not null;

-- What was posted in each month, kept by the posting itself, so that reports read hundreds of rows and
-- not hundreds of thousands.
create table public.ledgra_monthly_sums (
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  account_id uuid not null,
  month date not null,
  class_id uuid,
  cost_center_id uuid,
  location_id uuid,
  project_id uuid,
  debit numeric not null,
  credit numeric not null,
  unique nulls not distinct (company_id, month, account_id, class_id, cost_center_id, location_id, project_id),
  foreign key (account_id, company_id) references public.ledgra_accounts (id, company_id)
);
create index on public.ledgra_monthly_sums (account_id);

-- ---------------------------------------------------------------- numbers

create table public.ledgra_number_sequences (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  sequence_type text not null check (sequence_type <> ''),
  prefix text not null default '',
  separator text not null default '' check (length(separator) <= 3),
  next_number bigint not null default 1 check (next_number >= 1),
  padding integer not null default 4 check (padding between 0 and 10),
  suffix text not null default '' check (length(suffix) <= 8),
  reset_cadence text not null default 'never' check (reset_cadence in ('never', 'yearly', 'monthly')),
  -- The first day of the year or month that the numbers now count.
  counts_from date,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, sequence_type)
);

-- Where the numbers of a sequence end up. One that was typed or imported there is not given out again.
create table app.numbered (sequence_type text primary key, table_name text not null, column_name text not null);
create function app.number_documents(p_sequence_type text, p_table regclass, p_column text) returns void
language sql set search_path = '' as $$
  insert into app.numbered select p_sequence_type, relname, p_column from pg_class where oid = p_table
$$;
select app.number_documents('journal', 'public.ledgra_journal_entries', 'entry_number');

create function app.is_numbered(p_company_id uuid, p_sequence_type text, p_number text) returns boolean
language plpgsql stable set search_path = '' as $$
declare
  v app.numbered;
  v_is boolean;
begin
  select * into v from app.numbered where sequence_type = p_sequence_type;
  if v.table_name is null then return false; end if;
  execute format('select exists (select from public.%I where company_id = $1 and %I = $2)', v.table_name, v.column_name)
  into v_is using p_company_id, p_number;
  return v_is;
end $$;

-- The next number of a company's documents. It is taken when the caller's transaction ends well: a
-- document that fails leaves no gap. Numbers that begin anew say their year or month, and so never repeat.
create function app.next_number(p_company_id uuid, p_sequence_type text, p_fallback_prefix text default '') returns text
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_number_sequences;
  v_today constant date := now() at time zone 'utc';
  v_from date;
  v_label text;
  v_value text;
begin
  perform app.lock_books(p_company_id);
  insert into public.ledgra_number_sequences (company_id, sequence_type, prefix, next_number)
  values (p_company_id, p_sequence_type,
    p_fallback_prefix || case when p_fallback_prefix ~ '(^|[-/ ])$' then '' else '-' end, 1001)
  on conflict (company_id, sequence_type) do nothing;
  select * into v from public.ledgra_number_sequences
  where company_id = p_company_id and sequence_type = p_sequence_type for update;

  select case v.reset_cadence
    when 'monthly' then date_trunc('month', v_today)
    when 'yearly' then date_trunc('year', v_today - make_interval(months => fiscal_year_start - 1))
      + make_interval(months => fiscal_year_start - 1)
  end into v_from from public.ledgra_companies where id = p_company_id;
  if v_from > v.counts_from then v.next_number := 1; end if;
  v_label := case v.reset_cadence when 'monthly' then to_char(v_from, 'YYYY-MM-') when 'yearly' then to_char(v_from, 'YYYY-') end;
  loop
    v_value := concat(v.prefix, v.separator, v_label,
      lpad(v.next_number::text, greatest(v.padding, length(v.next_number::text)), '0'), v.suffix);
    v.next_number := v.next_number + 1;
    exit when not app.is_numbered(p_company_id, p_sequence_type, v_value);
  end loop;
  update public.ledgra_number_sequences
  set next_number = v.next_number, counts_from = v_from, updated_at = now() where id = v.id;
  return v_value;
end $$;

create function public.ledgra_allocate_next_number(p_company_id uuid, p_sequence_type text, p_fallback_prefix text default '')
returns table (value text) language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from unnest(public.ledgra_my_capabilities(p_company_id)) capability where capability like '%.edit'
  ) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  return query select app.next_number(p_company_id, p_sequence_type, coalesce(p_fallback_prefix, ''));
end $$;
select app.offer('public.ledgra_allocate_next_number(uuid, text, text)', 'authenticated');

-- ---------------------------------------------------------------- closed periods

create table public.ledgra_period_locks (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  lock_through_date date not null,
  reason text,
  notes text,
  locked_by uuid default auth.uid() references auth.users (id) on delete set null,
  locked_at timestamptz not null default now(),
  is_active boolean not null default true,
  unlocked_at timestamptz,
  unlocked_by uuid references auth.users (id) on delete set null
);
create unique index one_active_period_lock on public.ledgra_period_locks (company_id) where is_active;
create index on public.ledgra_period_locks (company_id, lock_through_date desc);

create function app.guard_period_lock() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    -- Postings under way end first, and later ones find the period closed.
    perform app.lock_books(new.company_id);
    if new.lock_through_date > (now() at time zone 'utc')::date then
      raise exception 'Lock-through date cannot be in the future.' using errcode = '23514';
    end if;
    perform app.log_finance(new.company_id, 'period_lock', new.id::text, 'locked',
      jsonb_build_object('through', new.lock_through_date, 'reason', new.reason));
  elsif old.is_active and not new.is_active then
    new.unlocked_at := now();
    new.unlocked_by := auth.uid();
    perform app.log_finance(new.company_id, 'period_lock', new.id::text, 'unlocked',
      jsonb_build_object('through', new.lock_through_date));
  elsif new.is_active and not old.is_active or new.lock_through_date <> old.lock_through_date then
    raise exception 'Close the period with a new lock.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard_period_lock before insert or update on public.ledgra_period_locks
  for each row execute function app.guard_period_lock();

-- The active lock that covers a day.
create function public.ledgra_active_period_lock(p_company_id uuid, p_date date) returns setof public.ledgra_period_locks
language sql stable set search_path = '' as $$
  select * from public.ledgra_period_locks
  where company_id = p_company_id and is_active and lock_through_date >= p_date
$$;
select app.offer('public.ledgra_active_period_lock(uuid, date)', 'authenticated');

-- Whether the caller may post into a closed period: where the company's policy is "soft", for the roles
-- it names. Beside the common ones these are the company's own, by their names.
create function public.ledgra_may_override_lock(p_company_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select coalesce(policy ->> 'period_lock_strength', 'soft') = 'soft'
      and app.list(coalesce(policy -> 'period_lock_override_roles', '["owner", "admin"]')) ?| array_remove(array[
        case when w.role = 'owner' then 'owner' end,
        case when mine.role = 'ledgra_admin' then 'admin' end,
        lower(trim(own.name))], null)
    from app.my_finance_roles() mine
    join public.ledgra_companies c on c.id = mine.company_id
    cross join lateral (select c.settings -> 'accounting_policy' as policy) p
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id = auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = auth.uid()
    left join public.ledgra_roles own on own.id = m.role_id
    where c.id = p_company_id
  ), false)
$$;
select app.offer('public.ledgra_may_override_lock(uuid)', 'authenticated');

-- The one place that says whether a day is open for postings on some accounts: null, or why it isn't.
create function app.closed_because(
  p_company_id uuid, p_date date, p_account_ids uuid[] default '{}', p_overrides_lock boolean default false
) returns text language plpgsql stable security definer set search_path = '' as $$
declare v_lock public.ledgra_period_locks;
begin
  select * into v_lock from public.ledgra_active_period_lock(p_company_id, p_date);
  if v_lock.id is not null and not (p_overrides_lock and public.ledgra_may_override_lock(p_company_id)) then
    return format('The books are closed through %s (period_locked).', v_lock.lock_through_date);
  end if;
  return null;
end $$;

-- ---------------------------------------------------------------- what guards the accounts

create function app.count_account_lines(p_account_id uuid) returns bigint
language sql stable security definer set search_path = '' as $$
  select count(*) from public.ledgra_journal_lines where account_id = p_account_id
$$;

create function public.ledgra_account_usage_count(p_account_id uuid) returns bigint
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(company_id, 'accounting.view') from public.ledgra_accounts where id = p_account_id;
  return app.count_account_lines(p_account_id);
end $$;
select app.offer('public.ledgra_account_usage_count(uuid)', 'authenticated');

create function app.guard_account() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := case when tg_op = 'INSERT' then new.company_id else old.company_id end;
  v_lines bigint;
begin
  if not app.has_finance_company(v_company) then return coalesce(new, old); end if;
  perform app.lock_books(v_company);
  if exists (select from public.ledgra_company_locks where company_id = v_company and coa_locked) then
    raise exception 'The chart of accounts is locked. Unlock it to change its accounts.' using errcode = 'PT409';
  end if;

  if tg_op = 'DELETE' then
    if old.is_system then
      raise exception 'System accounts cannot be deleted — archive instead.' using errcode = '23514';
    elsif exists (select from public.ledgra_accounts where parent_account_id = old.id) then
      raise exception 'Move or delete child accounts first.' using errcode = '23514';
    end if;
    v_lines := app.count_account_lines(old.id);
    if v_lines > 0 then
      raise exception 'Account is used by % journal line%. Archive it instead to preserve history.',
        v_lines, case when v_lines = 1 then '' else 's' end using errcode = '23514';
    end if;
    return old;
  end if;

  new.code := nullif(trim(new.code), '');
  new.name := trim(new.name);
  if tg_op = 'UPDATE' and new.account_type <> old.account_type and app.count_account_lines(old.id) > 0 then
    raise exception '"%" is posted to, so its type stays.', old.name using errcode = '23514';
  end if;
  if tg_op = 'UPDATE' and new.parent_account_id <> new.id and exists (
    with recursive above as (
      select id, parent_account_id from public.ledgra_accounts where id = new.parent_account_id
      union
      select a.id, a.parent_account_id from public.ledgra_accounts a join above on a.id = above.parent_account_id
    ) select from above where id = new.id
  ) then
    raise exception 'Cannot move into a descendant.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard_account before insert or update or delete on public.ledgra_accounts
  for each row execute function app.guard_account();

create function public.ledgra_set_coa_lock(p_company_id uuid, p_locked boolean, p_reason text)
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
select app.offer('public.ledgra_set_coa_lock(uuid, boolean, text)', 'authenticated');

create function app.account_by_code(p_company_id uuid, p_code text) returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_accounts where company_id = p_company_id and lower(trim(code)) = lower(trim(p_code))
$$;

-- The accounts that postings use when nothing names another, by purpose. Each stands under this code in
-- every starter chart.
create function app.default_account_codes() returns jsonb language sql immutable set search_path = '' as $$
  select '{
    "sales": "4000", "output_tax": "2200", "input_tax": "1410",
    "receivables": "1200", "customer_credits": "2400", "payables": "2000", "supplier_credits": "1250",
    "purchases": "5100", "employee_reimbursements": "2300",
    "inventory": "1300", "inventory_in_transit": "1310", "goods_not_billed": "2050", "cost_of_goods": "5000",
    "price_variance": "5200", "shrinkage": "5300", "write_off": "5310", "gain": "4900", "revaluation": "5320",
    "clearing": "1090", "retained_earnings": "3900", "opening_balance_equity": "3800",
    "bank_fees": "6800", "interest_income": "7100", "interest_expense": "8100", "rounding": "8900",
    "realized_gain": "7300", "realized_loss": "8300", "unrealized_gain": "7310", "unrealized_loss": "8310"
  }'::jsonb
$$;

-- The company's account for a purpose: the one it chose, by id or by code, else the one of the starter
-- chart. Null where it has none that is active; whoever posts then says what is missing.
create function app.default_account(p_company_id uuid, p_purpose text) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  v_settings jsonb;
  v_code text;
begin
  if not app.default_account_codes() ? p_purpose then
    raise exception 'There is no default account for "%".', p_purpose;
  end if;
  select settings into v_settings from public.ledgra_companies where id = p_company_id;
  v_code := coalesce(nullif(trim(case p_purpose
    when 'clearing' then v_settings #>> '{banking,default_clearing_account}'
    when 'bank_fees' then v_settings #>> '{banking,default_fee_account}'
    when 'interest_income' then v_settings #>> '{banking,default_interest_income_account}'
    when 'interest_expense' then v_settings #>> '{banking,default_interest_expense_account}'
    when 'rounding' then v_settings #>> '{accounting_policy,rounding_account}'
    when 'retained_earnings' then v_settings #>> '{accounting_policy,retained_earnings_account}'
    when 'realized_gain' then v_settings #>> '{fx,realized_gain_account}'
    when 'realized_loss' then v_settings #>> '{fx,realized_loss_account}'
    when 'unrealized_gain' then v_settings #>> '{fx,unrealized_gain_account}'
    when 'unrealized_loss' then v_settings #>> '{fx,unrealized_loss_account}'
  end), ''), app.default_account_codes() ->> p_purpose);
  return (
    select id from public.ledgra_accounts
    where company_id = p_company_id and is_active
      and (id::text = v_settings #>> array['default_accounts', p_purpose] or lower(trim(code)) = lower(v_code))
    order by id::text = v_settings #>> array['default_accounts', p_purpose] desc nulls last limit 1);
end $$;

-- ---------------------------------------------------------------- what guards the books

-- Lines are written while their entry is a draft, and never touched again.
create function app.guard_journal_lines() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_is_posted boolean;
begin
  -- Waits for whoever is posting the entry at this moment.
  select bool_or(is_posted) into v_is_posted from (
    select is_posted from public.ledgra_journal_entries where id in (select journal_entry_id from rows) for share
  ) entries;
  if tg_op = 'UPDATE' and not v_is_posted then
    select bool_or(is_posted) into v_is_posted from (
      select is_posted from public.ledgra_journal_entries where id in (select journal_entry_id from moved) for share
    ) entries;
  end if;
  if v_is_posted then
    raise exception 'The lines of a posted entry stay as they are. Reverse the entry instead.' using errcode = '23514';
  end if;
  return null;
end $$;
create trigger guard_added after insert on public.ledgra_journal_lines
  referencing new table as rows for each statement execute function app.guard_journal_lines();
create trigger guard_changed after update on public.ledgra_journal_lines
  referencing old table as rows new table as moved for each statement execute function app.guard_journal_lines();
create trigger guard_removed after delete on public.ledgra_journal_lines
  referencing old table as rows for each statement execute function app.guard_journal_lines();

-- Why the lines of an entry can't be posted, or null.
create function app.fault_in_lines(p_entry public.ledgra_journal_entries, p_base text) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  v_currency constant text := coalesce(p_entry.currency, p_base);
  v record;
begin
  select sum(l.debit) as debit, sum(l.credit) as credit, sum(l.base_debit) as base_debit, sum(l.base_credit) as base_credit,
    (array_agg(f.fault order by l.position) filter (where f.fault is not null))[1] as fault
  into v
  from public.ledgra_journal_lines l join public.ledgra_accounts a on a.id = l.account_id
  cross join lateral (select format('Line %s: ', l.position) || case
    -- What was posted to an account before it was archived can still be taken back.
    when not a.is_active and p_entry.source_type is distinct from 'reversal' then format('"%s" is archived.', a.name)
    when a.control_type <> '' and l.contact_id is null then
      format('"%s" is a %s control account — pick a contact.', a.name, upper(a.control_type))
    when upper(l.currency) <> v_currency then
      format('currency %s differs from entry currency %s.', upper(l.currency), v_currency)
  end as fault) f
  where l.journal_entry_id = p_entry.id;

  return case
    when v.debit is null then 'Add at least one line before posting.'
    when v.fault is not null then v.fault
    when v.debit <> v.credit then
      format('Debits (%s) must equal credits (%s).', to_char(v.debit, 'FM999999999999990.00'), to_char(v.credit, 'FM999999999999990.00'))
    when v.base_debit <> v.base_credit or v.base_debit = 0 then
      format('Debits (%s %s) must equal credits (%s %s).', p_base, to_char(v.base_debit, 'FM999999999999990.00'),
        p_base, to_char(v.base_credit, 'FM999999999999990.00'))
  end;
end $$;

-- An entry begins as a draft, is posted when all holds, and then keeps everything but its attachments, the
-- mark of a reconciliation, and the link to the entry that reverses it.
create function app.guard_journal_entry() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_base text;
  v_fault text;
  v_changing text[] := '{attachments,is_reconciled,reversal_id,updated_at}';
begin
  if tg_op = 'DELETE' then
    if not app.has_finance_company(old.company_id) then return old; end if;
    if old.is_posted or old.is_reconciled then
      raise exception 'Posted or reconciled entries cannot be deleted — create a reversing entry instead.'
        using errcode = '23514';
    end if;
    perform app.log_finance(old.company_id, 'journal_entry', old.id::text, 'deleted',
      jsonb_build_object('date', old.date, 'description', old.description));
    return old;
  elsif tg_op = 'INSERT' then
    if new.is_posted then
      raise exception 'An entry is posted after its lines are written.' using errcode = '23514';
    end if;
    return new;
  elsif old.is_posted then
    -- The name goes when its account does.
    if new.created_by is null then v_changing := v_changing || 'created_by'::text; end if;
    if to_jsonb(new) - v_changing <> to_jsonb(old) - v_changing
      or old.reversal_id is not null and new.reversal_id is distinct from old.reversal_id
      or new.reversal_id is distinct from old.reversal_id and not exists (
        select from public.ledgra_journal_entries
        where id = new.reversal_id and source_type = 'reversal' and source_id = new.id and is_posted)
    then
      raise exception 'A posted entry stays as it is. Reverse it instead.' using errcode = '23514';
    end if;
    return new;
  elsif not new.is_posted then
    return new;
  end if;

  perform app.lock_books(new.company_id);
  select base_currency into v_base from public.ledgra_companies where id = new.company_id;
  if new.workflow_status not in ('draft', 'review') then
    v_fault := format('Cannot post a journal entry that is already "%s".', new.workflow_status);
  elsif new.currency <> v_base and new.exchange_rate is null then
    v_fault := format('Foreign-currency entry (%s) needs a valid exchange rate to %s.', new.currency, v_base);
  else
    v_fault := app.fault_in_lines(new, v_base);
  end if;
  if v_fault is not null then raise exception '%', v_fault using errcode = '23514'; end if;

  v_fault := app.closed_because(new.company_id, new.date, (
    select array_agg(distinct account_id) from public.ledgra_journal_lines where journal_entry_id = new.id
  ), new.overrides_lock);
  if v_fault is not null then raise exception '%', v_fault using errcode = 'PT409', detail = 'period_locked'; end if;
  new.overrides_lock := exists (select from public.ledgra_active_period_lock(new.company_id, new.date));

  new.entry_number := coalesce(new.entry_number, app.next_number(new.company_id, 'journal', 'JE'));
  new.posted_at := now();
  insert into public.ledgra_monthly_sums as sums
    (company_id, account_id, month, class_id, cost_center_id, location_id, project_id, debit, credit)
  select new.company_id, account_id, date_trunc('month', new.date), class_id, cost_center_id, location_id, project_id,
    sum(base_debit), sum(base_credit)
  from public.ledgra_journal_lines where journal_entry_id = new.id
  group by account_id, class_id, cost_center_id, location_id, project_id
  on conflict (company_id, month, account_id, class_id, cost_center_id, location_id, project_id)
    do update set debit = sums.debit + excluded.debit, credit = sums.credit + excluded.credit;
  perform app.log_finance(new.company_id, 'journal_entry', new.id::text,
    case when new.overrides_lock then 'posted_in_closed_period' else 'posted' end,
    jsonb_build_object('number', new.entry_number, 'date', new.date, 'description', new.description));
  return new;
end $$;
create trigger guard_entry before insert or update or delete on public.ledgra_journal_entries
  for each row execute function app.guard_journal_entry();

-- Every posted amount is in the company's currency, so it can't become another one.
create function app.keep_base_currency() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.ledgra_monthly_sums where company_id = new.id) then
    raise exception 'The books are kept in %. A company with posted entries keeps its currency.', old.base_currency
      using errcode = '23514';
  end if;
  return new;
end $$;
create trigger keep_base_currency before update of base_currency on public.ledgra_companies
  for each row when (old.base_currency <> new.base_currency) execute function app.keep_base_currency();

-- ---------------------------------------------------------------- posting

-- The entry that a record has posted for a step and that still stands.
create function app.entry_of(p_company_id uuid, p_source_type text, p_source_id uuid, p_step text default '') returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_journal_entries
  where company_id = p_company_id and source_type = p_source_type and source_id = p_source_id and source_step = p_step
    and is_posted and reversal_id is null
$$;

-- Refuses a key that nobody reads, such as a misspelt one.
create function app.require_keys(p_object jsonb, p_keys text[]) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if p_object - p_keys <> '{}' then
    raise exception 'Nothing is known about "%".', (select key from jsonb_object_keys(p_object - p_keys) key limit 1)
      using errcode = '22023';
  end if;
end $$;

-- Writes an entry with its lines and posts it, all or nothing; every writer of the ledger uses this.
--
-- p_entry: date, description; and where they apply entry_number (else the next one), reference, notes,
--   source_type, source_id, source_step, currency, exchange_rate, overrides_lock, created_by.
-- p_lines: a list of account_id, debit or credit; and where they apply description, contact_id, project_id,
--   class_id, cost_center_id, location_id, tax_rate_id, tax_amount, and base_debit or base_credit where the
--   amount in the company's currency doesn't follow from the entry's rate.
--
-- A record that has posted the step already gets that entry back. Lines without an amount are left out, and
-- when none has one there is nothing to post: the answer is null.
create function app.post_entry(p_company_id uuid, p_entry jsonb, p_lines jsonb, p_post boolean default true) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_journal_entries := jsonb_populate_record(null::public.ledgra_journal_entries, jsonb_strip_nulls(p_entry));
  v_base text;
  v_id uuid;
  v_number text := v.entry_number;
  v_missing bigint;
  v_lines int;
  v_rest numeric;
begin
  perform app.require_keys(p_entry, '{id,date,description,entry_number,reference,notes,source_type,source_id,source_step,'
    'currency,exchange_rate,overrides_lock,created_by}');
  if v.source_type = 'reversal' then
    raise exception 'An entry is taken back by reversing it.' using errcode = '22023';
  end if;
  perform app.lock_books(p_company_id);
  if p_post and v.source_id is not null then
    v_id := app.entry_of(p_company_id, v.source_type, v.source_id, coalesce(v.source_step, ''));
    if v_id is not null then return v_id; end if;
  end if;
  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;
  v.currency := nullif(upper(v.currency), v_base);
  if v.currency is null then v.exchange_rate := null; end if;
  for i in 2 .. 1000 loop
    exit when not app.is_numbered(p_company_id, 'journal', v_number);
    v_number := v.entry_number || '-' || i;
  end loop;

  -- A draft that is saved again.
  if v.id is not null then
    delete from public.ledgra_journal_lines where journal_entry_id = v.id and company_id = p_company_id;
  end if;
  insert into public.ledgra_journal_entries as e (id, company_id, entry_number, date, description, reference, notes,
    source_type, source_id, source_step, currency, exchange_rate, overrides_lock, created_by)
  values (coalesce(v.id, gen_random_uuid()), p_company_id, v_number, v.date, coalesce(v.description, ''), v.reference, v.notes,
    v.source_type, v.source_id, coalesce(v.source_step, ''), v.currency, v.exchange_rate, coalesce(v.overrides_lock, false),
    coalesce(v.created_by, auth.uid()))
  on conflict (id) do update set date = excluded.date, description = excluded.description, reference = excluded.reference,
    notes = excluded.notes, currency = excluded.currency, exchange_rate = excluded.exchange_rate,
    overrides_lock = excluded.overrides_lock
    where e.company_id = p_company_id
  returning id into v_id;
  if v_id is null then raise exception 'Entry not found' using errcode = 'PT404'; end if;

  perform app.require_keys(line, '{account_id,debit,credit,description,contact_id,project_id,class_id,cost_center_id,'
    'location_id,tax_rate_id,tax_amount,currency,exchange_rate,base_debit,base_credit}')
  from jsonb_array_elements(p_lines) line;
  with given as (
    select n, l.*, round(coalesce(l.debit, 0), d.digits) as dr, round(coalesce(l.credit, 0), d.digits) as cr, d.base_digits
    from jsonb_array_elements(p_lines) with ordinality lines (line, n)
    cross join lateral jsonb_populate_record(null::public.ledgra_journal_lines, line) l
    cross join (select app.booked_digits(coalesce(v.currency, v_base)) as digits, app.booked_digits(v_base) as base_digits) d
  ), converted as (
    select *,
      round(coalesce(base_debit, case when base_credit is null then dr / coalesce(v.exchange_rate, 1) end, 0), base_digits) as base_dr,
      round(coalesce(base_credit, case when base_debit is null then cr / coalesce(v.exchange_rate, 1) end, 0), base_digits) as base_cr
    from given
  ), written as (
    insert into public.ledgra_journal_lines (journal_entry_id, company_id, position, account_id, debit, credit, base_debit,
      base_credit, description, contact_id, project_id, class_id, cost_center_id, location_id, tax_rate_id, tax_amount,
      currency, exchange_rate)
    select v_id, p_company_id, n, account_id, dr, cr, base_dr, base_cr, description, contact_id, project_id, class_id,
      cost_center_id, location_id, tax_rate_id, tax_amount, currency, exchange_rate
    from converted where account_id is not null and (dr, cr, base_dr, base_cr) <> (0, 0, 0, 0)
    order by n
    returning base_debit - base_credit as rest
  )
  select (select min(n) from converted where account_id is null and (dr, cr, base_dr, base_cr) <> (0, 0, 0, 0)),
    count(*), sum(rest) into v_missing, v_lines, v_rest from written;
  if v_missing is not null then
    raise exception 'Line %: pick an account.', v_missing using errcode = '23514';
  end if;
  if v_lines = 0 and jsonb_array_length(p_lines) > 0 then
    delete from public.ledgra_journal_entries where id = v_id;
    return null;
  end if;

  -- Each converted amount can be half a cent off; what that leaves over is booked, never dropped.
  if p_post and v.currency is not null and v_rest <> 0 and abs(v_rest) <= v_lines * 0.5 * 10 ^ -app.booked_digits(v_base) then
    insert into public.ledgra_journal_lines (journal_entry_id, company_id, position, account_id, base_debit, base_credit, description)
    values (v_id, p_company_id, jsonb_array_length(p_lines) + 1, app.default_account(p_company_id, 'rounding'),
      greatest(-v_rest, 0), greatest(v_rest, 0), 'Rounding');
  end if;
  -- Posting asks for the rest: the balance, the accounts and the period.
  if p_post then update public.ledgra_journal_entries set is_posted = true where id = v_id; end if;
  return v_id;
end $$;

-- Takes a posted entry back with one that has its sides swapped, at its own rate; once, and today unless a
-- date is given.
create function app.reverse_entry(
  p_entry_id uuid, p_date date default null, p_reason text default null, p_overrides_lock boolean default false
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_journal_entries;
  v_name text;
  v_id uuid;
begin
  select * into v_old from public.ledgra_journal_entries where id = p_entry_id;
  if v_old.id is null then raise exception 'Entry not found' using errcode = 'PT404'; end if;
  perform app.lock_books(v_old.company_id);
  select * into v_old from public.ledgra_journal_entries where id = p_entry_id for update;
  v_name := coalesce(v_old.entry_number, left(v_old.id::text, 8));
  if not v_old.is_posted then
    raise exception 'Only posted entries can be reversed — delete drafts instead.' using errcode = '23514';
  elsif v_old.reversal_id is not null then
    raise exception '% is already reversed by %.', v_name,
      (select entry_number from public.ledgra_journal_entries where id = v_old.reversal_id) using errcode = 'PT409';
  elsif v_old.source_type = 'reversal' then
    raise exception '% is itself a reversal. Post the entry that it took back again instead.', v_name using errcode = 'PT409';
  end if;

  insert into public.ledgra_journal_entries (company_id, date, description, reference, notes, source_type, source_id,
    currency, exchange_rate, overrides_lock)
  values (v_old.company_id, coalesce(p_date, (now() at time zone 'utc')::date),
    concat('Reversal of ', v_name, ' — ' || nullif(trim(p_reason), '')), v_old.entry_number,
    concat('Reverses entry ', coalesce(v_old.entry_number, v_old.id::text), ': ' || nullif(v_old.description, '')),
    'reversal', v_old.id, v_old.currency, v_old.exchange_rate, p_overrides_lock)
  returning id into v_id;
  insert into public.ledgra_journal_lines (journal_entry_id, company_id, position, account_id, debit, credit, base_debit,
    base_credit, description, contact_id, project_id, class_id, cost_center_id, location_id, currency, exchange_rate)
  select v_id, company_id, position, account_id, credit, debit, base_credit, base_debit,
    concat('Reversal', ': ' || nullif(description, '')), contact_id, project_id, class_id, cost_center_id, location_id,
    currency, exchange_rate
  from public.ledgra_journal_lines where journal_entry_id = p_entry_id order by position;
  update public.ledgra_journal_entries set is_posted = true where id = v_id;
  update public.ledgra_journal_entries set reversal_id = v_id where id = p_entry_id;
  perform app.log_finance(v_old.company_id, 'journal_entry', p_entry_id::text, 'reversed',
    jsonb_strip_nulls(jsonb_build_object('number', v_old.entry_number, 'reason', nullif(trim(p_reason), ''))));
  return v_id;
end $$;

-- The same two for the page.
create function public.ledgra_post_entry(p_company_id uuid, p_entry jsonb, p_lines jsonb, p_post boolean default true)
returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance(p_company_id, case when p_post then 'accounting.post' else 'accounting.edit' end);
  v_id := app.post_entry(p_company_id, '{"source_type": "manual"}' || p_entry - 'created_by', p_lines, p_post);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;
select app.offer('public.ledgra_post_entry(uuid, jsonb, jsonb, boolean)', 'authenticated');

create function public.ledgra_reverse_entry(
  p_entry_id uuid, p_date date default null, p_reason text default null, p_overrides_lock boolean default false
) returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_journal_entries where id = p_entry_id), 'accounting.post');
  v_id := app.reverse_entry(p_entry_id, p_date, p_reason, p_overrides_lock);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;
select app.offer('public.ledgra_reverse_entry(uuid, date, text, boolean)', 'authenticated');

-- One attachment more or less; two people who add one at the same moment both keep theirs.
create function public.ledgra_attach_to_entry(p_entry_id uuid, p_attachment jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_attachments jsonb;
begin
  perform app.require_finance((select company_id from public.ledgra_journal_entries where id = p_entry_id), 'accounting.edit');
  update public.ledgra_journal_entries
  set attachments = attachments || jsonb_build_array(
    p_attachment || jsonb_build_object('uploadedBy', auth.uid(), 'uploadedAt', now()))
  where id = p_entry_id returning attachments into v_attachments;
  return v_attachments;
end $$;
select app.offer('public.ledgra_attach_to_entry(uuid, jsonb)', 'authenticated');

create function public.ledgra_detach_from_entry(p_entry_id uuid, p_attachment_id text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_attachments jsonb;
begin
  perform app.require_finance((select company_id from public.ledgra_journal_entries where id = p_entry_id), 'accounting.edit');
  update public.ledgra_journal_entries set attachments = (
    select coalesce(jsonb_agg(a order by n), '[]') from jsonb_array_elements(attachments) with ordinality l (a, n)
    where a ->> 'id' is distinct from p_attachment_id)
  where id = p_entry_id returning attachments into v_attachments;
  return v_attachments;
end $$;
select app.offer('public.ledgra_detach_from_entry(uuid, text)', 'authenticated');

-- ---------------------------------------------------------------- sums

-- What was posted from one day to another, both included, in the company's currency, by account and by
-- whatever else is asked for: month, class, cost_center, location, project. Whole months are read from
-- their sums, and only the days of a month that has begun or ended between from the lines.
create function app.ledger_sums(p_company_id uuid, p_from date default null, p_to date default null, p_by text[] default '{}')
returns table (
  account_id uuid, month date, class_id uuid, cost_center_id uuid, location_id uuid, project_id uuid,
  debit numeric, credit numeric
) language sql stable security definer set search_path = '' as $$
  with bounds as (
    select coalesce(p_from, '-infinity') as first_day, coalesce(p_to, 'infinity') as last_day,
      coalesce(date_trunc('month', p_from + interval '1 month' - interval '1 day')::date, '-infinity') as whole_from,
      coalesce(date_trunc('month', p_to + interval '1 day')::date, 'infinity') as whole_to
  ), posted as (
    select s.* from bounds b join public.ledgra_monthly_sums s
      on s.company_id = p_company_id and s.month >= b.whole_from and s.month < b.whole_to
    union all
    select e.company_id, l.account_id, date_trunc('month', e.date)::date, l.class_id, l.cost_center_id, l.location_id,
      l.project_id, l.base_debit, l.base_credit
    from bounds b
    cross join lateral (
      select b.first_day as since, least(b.whole_from - 1, b.last_day) as till where p_from is not null
      union all
      select greatest(b.whole_to, b.whole_from), b.last_day where p_to is not null
    ) days
    join public.ledgra_journal_entries e
      on e.company_id = p_company_id and e.is_posted and e.date between days.since and days.till
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
  )
  select account_id,
    case when 'month' = any (p_by) then month end, case when 'class' = any (p_by) then class_id end,
    case when 'cost_center' = any (p_by) then cost_center_id end, case when 'location' = any (p_by) then location_id end,
    case when 'project' = any (p_by) then project_id end,
    sum(debit), sum(credit)
  from posted group by 1, 2, 3, 4, 5, 6
$$;

-- For the page, as one list: rows of an answer would end at its limit.
create function public.ledgra_sums(p_company_id uuid, p_from date default null, p_to date default null, p_by text[] default '{}')
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_finance_companies('reports.view') || app.my_finance_companies('accounting.view')) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  return (select coalesce(jsonb_agg(s), '[]') from app.ledger_sums(p_company_id, p_from, p_to, p_by) s);
end $$;
select app.offer('public.ledgra_sums(uuid, date, date, text[])', 'authenticated');

-- ---------------------------------------------------------------- who may do what

select app.protect_finance('public.ledgra_accounts', 'accounting.view', 'accounting.edit');
select app.show_to_finance('public.ledgra_accounts');
select app.audit_finance('public.ledgra_accounts', 'account');

select app.protect_finance('public.ledgra_company_locks', 'accounting.view', 'admin');
select app.show_to_finance('public.ledgra_company_locks');
select app.only_read('public.ledgra_company_locks');

select app.protect_finance('public.ledgra_tax_rates', 'accounting.view', 'accounting.edit');
select app.show_to_finance('public.ledgra_tax_rates');
select app.audit_finance('public.ledgra_tax_rates', 'tax_rate');

-- The ledger is written by its functions; a draft may be thrown away.
select app.protect_finance('public.ledgra_journal_entries', 'accounting.view', 'accounting.edit');
select app.only_read('public.ledgra_journal_entries');
grant delete on public.ledgra_journal_entries to authenticated;
select app.protect_finance('public.ledgra_journal_lines', 'accounting.view', 'accounting.edit');
select app.only_read('public.ledgra_journal_lines');
select app.protect_finance('public.ledgra_monthly_sums', 'accounting.view', 'accounting.edit');
select app.only_read('public.ledgra_monthly_sums');

select app.protect_finance('public.ledgra_number_sequences', 'settings.view', 'settings.edit');
create trigger log_changed after update on public.ledgra_number_sequences for each row
  when (current_user = 'authenticated') execute function app.log_finance_changed('number_sequence', 'accounting', '{}');

-- Closing the books binds those who post, so it takes more than posting does.
select app.protect_finance('public.ledgra_period_locks', 'accounting.view', 'accounting.approve');
select app.show_to_finance('public.ledgra_period_locks');
select app.only_read('public.ledgra_period_locks');
grant insert (company_id, lock_through_date, reason, notes) on public.ledgra_period_locks to authenticated;
grant update (is_active) on public.ledgra_period_locks to authenticated;

select app.announce('public.ledgra_accounts', 'public.ledgra_company_locks', 'public.ledgra_period_locks');
