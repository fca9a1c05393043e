-- What the books are read by beside their accounts, and what books itself: dimensions, journals that come
-- again, taxes and their returns, exchange rates and what they make of open balances.

-- ---------------------------------------------------------------- dimensions

do $$
declare v_table text;
begin
  foreach v_table in array '{ledgra_classes,ledgra_cost_centers,ledgra_locations}'::text[] loop
    execute format('create table public.%I (
      like app.finance_record including all,
      code text not null check (code ~ ''^[A-Z0-9_-]{1,20}$''),
      name text not null check (name = trim(name) and length(name) between 1 and 80),
      is_active boolean not null default true,
      unique (company_id, code)
    )', v_table);
    perform app.tie_finance(('public.' || v_table)::regclass);
    perform app.protect_finance(('public.' || v_table)::regclass, 'accounting.view', 'accounting.edit');
    perform app.show_to_finance(('public.' || v_table)::regclass);
    perform app.audit_finance(('public.' || v_table)::regclass, 'dimension');
  end loop;
end $$;
select app.link_finance('public.ledgra_journal_lines',
  '{"class_id": "ledgra_classes", "cost_center_id": "ledgra_cost_centers", "location_id": "ledgra_locations"}');

-- ---------------------------------------------------------------- journals that come again

create table public.ledgra_journal_templates (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  description text,
  lines jsonb not null default '[]' check (jsonb_typeof(lines) = 'array')
);
select app.tie_finance('public.ledgra_journal_templates');
select app.protect_finance('public.ledgra_journal_templates', 'accounting.view', 'accounting.edit');

create table public.ledgra_recurring_journals (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  description text,
  frequency text not null default 'monthly' check (frequency in ('daily', 'weekly', 'monthly', 'quarterly', 'yearly')),
  interval_count integer not null default 1 check (interval_count between 1 and 1000),
  next_run_date date not null,
  -- The day of the month that was asked for. A shorter month has its last day instead, and the next one this again.
  anchor_day integer not null default 1,
  end_date date,
  end_after_count integer check (end_after_count > 0),
  generated_count integer not null default 0,
  auto_post boolean not null default true,
  is_active boolean not null default true,
  last_run_at timestamptz,
  last_journal_id uuid references public.ledgra_journal_entries (id) on delete set null,
  -- Why the entry that is due isn't in the books.
  last_error text,
  lines jsonb not null default '[]' check (jsonb_typeof(lines) = 'array')
);
select app.tie_finance('public.ledgra_recurring_journals');
create index on public.ledgra_recurring_journals (last_journal_id);
select app.protect_finance('public.ledgra_recurring_journals', 'accounting.view', 'accounting.edit');
select app.audit_finance('public.ledgra_recurring_journals', 'recurring_journal', 'accounting',
  '{lines,last_run_at,last_journal_id,generated_count,next_run_date,anchor_day}');
-- What a schedule has done is the database's to say.
revoke insert, update on public.ledgra_recurring_journals from authenticated;
grant insert (id, company_id, name, description, frequency, interval_count, next_run_date, end_date, end_after_count, auto_post,
  is_active, lines) on public.ledgra_recurring_journals to authenticated;
grant update (name, description, frequency, interval_count, next_run_date, end_date, end_after_count, auto_post, is_active,
  lines) on public.ledgra_recurring_journals to authenticated;

create function app.guard_recurring_journal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A schedule that posts does so in its writer's name, also when nobody looks.
  if new.auto_post and auth.uid() is not null then perform app.require_finance(new.company_id, 'accounting.post'); end if;
  if tg_op = 'INSERT' or new.next_run_date <> old.next_run_date and new.generated_count = old.generated_count then
    new.anchor_day := extract(day from new.next_run_date);
  elsif new.is_active and not old.is_active and new.next_run_date = (
    select date from public.ledgra_journal_entries where id = new.last_journal_id
  ) then
    -- One that has ended names the day of its last entry, which is booked.
    new.next_run_date := app.next_run_date(new.next_run_date, new.frequency, new.interval_count, new.anchor_day);
  end if;
  if new.is_active and (new.next_run_date > new.end_date or new.generated_count >= new.end_after_count) then
    raise exception 'This schedule ends before its next entry. Give it a later end.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard before insert or update on public.ledgra_recurring_journals
  for each row execute function app.guard_recurring_journal();

create function app.await_recurring_journal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-recurring-journal',
    jsonb_build_object('schedule_id', new.id, 'lane', new.company_id), new.next_run_date::timestamp at time zone 'utc');
  return null;
end $$;
create trigger await after insert or update of next_run_date, is_active on public.ledgra_recurring_journals
  for each row when (new.is_active) execute function app.await_recurring_journal();

-- The day after the given one; src/lib/ledger/schedules.ts shows the same days beforehand.
create function app.next_run_date(p_date date, p_frequency text, p_count int, p_anchor_day int) returns date
language sql immutable set search_path = '' as $$
  select case p_frequency
    when 'daily' then p_date + p_count
    when 'weekly' then p_date + 7 * p_count
    else least(month + p_anchor_day - 1, (month + interval '1 month')::date - 1)
  end
  from (select (date_trunc('month', p_date::timestamp)
    + make_interval(months => p_count * case p_frequency when 'monthly' then 1 when 'quarterly' then 3 else 12 end))::date as month) next
$$;

-- Books the next entry of a schedule and moves it on. Nothing happens where it has made more entries than
-- the caller knows of: someone else was quicker.
create function app.run_recurring_journal(p_id uuid, p_generated_count int) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_recurring_journals;
  v_debits numeric;
  v_credits numeric;
  v_entry uuid;
  v_next date;
  v_is_over boolean;
begin
  perform app.lock_books(company_id) from public.ledgra_recurring_journals where id = p_id;
  select * into v from public.ledgra_recurring_journals where id = p_id for update;
  if v.id is null then raise exception 'Schedule not found' using errcode = 'PT404'; end if;
  if v.generated_count <> p_generated_count then return; end if;
  if jsonb_array_length(v.lines) < 2 then raise exception 'Schedule has no lines' using errcode = '23514'; end if;

  select sum(coalesce(nullif(line ->> 'debit', '')::numeric, 0)), sum(coalesce(nullif(line ->> 'credit', '')::numeric, 0))
  into v_debits, v_credits from jsonb_array_elements(v.lines) line;
  if abs(v_debits - v_credits) > 0.001 then
    raise exception 'Template is unbalanced: debits ($%) must equal credits ($%)', to_char(v_debits, 'FM999999999999990.00'),
      to_char(v_credits, 'FM999999999999990.00') using errcode = '23514';
  end if;

  v_entry := app.post_entry(v.company_id, jsonb_build_object(
    'date', v.next_run_date, 'description', coalesce(nullif(trim(v.description), ''), v.name),
    'source_type', 'recurring', 'source_id', v.id, 'source_step', v.generated_count + 1,
    'created_by', coalesce(auth.uid(), v.created_by)
  ), (
    select jsonb_agg((
      select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(line)
      where value not in ('null', '""') and key = any ('{account_id,debit,credit,description,contact_id,project_id,class_id,cost_center_id,location_id}')
    ) order by n) from jsonb_array_elements(v.lines) with ordinality l (line, n)
  ), v.auto_post);

  v_next := app.next_run_date(v.next_run_date, v.frequency, v.interval_count, v.anchor_day);
  v_is_over := coalesce(v_next > v.end_date, false) or coalesce(v.generated_count + 1 >= v.end_after_count, false);
  update public.ledgra_recurring_journals set
    generated_count = generated_count + 1, last_run_at = now(), last_journal_id = v_entry, last_error = null,
    is_active = is_active and not v_is_over, next_run_date = case when v_is_over then next_run_date else v_next end
  where id = p_id;
end $$;

create function public.ledgra_run_recurring_journal(p_id uuid, p_generated_count int) returns setof public.ledgra_recurring_journals
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(
    (select company_id from public.ledgra_recurring_journals where id = p_id),
    (select case when auto_post then 'accounting.post' else 'accounting.edit' end from public.ledgra_recurring_journals where id = p_id));
  perform app.run_recurring_journal(p_id, p_generated_count);
  return query select * from public.ledgra_recurring_journals where id = p_id;
end $$;
select app.offer('public.ledgra_run_recurring_journal(uuid, int)', 'authenticated');

-- The same when its day has come. What the books refuse is written beside the schedule and tried again the
-- next day: a period may open again, an account come back.
create function public.ledgra_run_due_journal(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_recurring_journals;
begin
  select * into v from public.ledgra_recurring_journals
  where id = p_id and is_active and next_run_date <= (now() at time zone 'utc')::date;
  if v.id is null then return; end if;
  begin
    perform app.run_recurring_journal(p_id, v.generated_count);
    set constraints all immediate;
  exception when check_violation or foreign_key_violation or invalid_text_representation or sqlstate 'PT409' then
    update public.ledgra_recurring_journals set last_error = sqlerrm where id = p_id;
    perform public.schedule_work('fiscora-recurring-journal',
      jsonb_build_object('schedule_id', p_id, 'lane', v.company_id), now() + interval '1 day', p_id || ' ' || current_date + 1);
  end;
end $$;
select app.offer('public.ledgra_run_due_journal(uuid)', 'service_role');

-- ---------------------------------------------------------------- tax rates

-- A rate that names no accounts uses the company's own for tax, and only one rate is the usual one.
create function app.complete_tax_rate() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.direction <> 'purchases' then
    new.output_account_id := coalesce(new.output_account_id, app.default_account(new.company_id, 'output_tax'));
  end if;
  if new.direction <> 'sales' then
    new.input_account_id := coalesce(new.input_account_id, app.default_account(new.company_id, 'input_tax'));
  end if;
  if new.is_default and (tg_op = 'INSERT' or not old.is_default) then
    update public.ledgra_tax_rates set is_default = false where company_id = new.company_id and is_default and id <> new.id;
  end if;
  return new;
end $$;
create trigger complete before insert or update on public.ledgra_tax_rates
  for each row execute function app.complete_tax_rate();

-- ---------------------------------------------------------------- jurisdictions, rules, returns

create table public.ledgra_tax_jurisdictions (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  country text not null check (country ~ '^[A-Z]{2}$'),
  state text,
  scheme text not null default 'vat' check (scheme in ('vat', 'gst', 'sales_tax', 'other')),
  registration_number text
);
select app.tie_finance('public.ledgra_tax_jurisdictions');

create table public.ledgra_tax_rules (
  like app.finance_record including all,
  jurisdiction_id uuid not null,
  name text not null check (trim(name) <> ''),
  -- Percent.
  rate numeric not null default 0 check (rate >= 0),
  product_class text not null default 'standard' check (product_class in ('standard', 'reduced', 'zero', 'exempt'))
);
select app.tie_finance_lines('public.ledgra_tax_rules', 'jurisdiction_id', 'ledgra_tax_jurisdictions');

create table public.ledgra_tax_returns (
  like app.finance_record including all,
  return_type text not null default 'vat100' check (return_type <> ''),
  period_start date not null,
  period_end date not null,
  jurisdiction_id uuid,
  status text not null default 'computed' check (status in ('computed', 'filed', 'paid')),
  totals jsonb not null default '{}',
  filed_at timestamptz,
  filing_reference text,
  journal_entry_id uuid,
  constraint period_runs_forward check (period_end >= period_start)
);
select app.tie_finance('public.ledgra_tax_returns',
  '{"jurisdiction_id": "ledgra_tax_jurisdictions", "journal_entry_id": "ledgra_journal_entries"}');

select app.protect_finance(name::regclass, 'accounting.view', 'accounting.edit')
from unnest('{public.ledgra_tax_jurisdictions,public.ledgra_tax_rules,public.ledgra_tax_returns}'::text[]) name;
select app.audit_finance('public.ledgra_tax_jurisdictions', 'tax_jurisdiction');
select app.audit_finance('public.ledgra_tax_rules', 'tax_rule');
select app.audit_finance('public.ledgra_tax_returns', 'tax_return');
-- What a return says comes from the books.
revoke insert, update on public.ledgra_tax_returns from authenticated;
grant insert (id, company_id, return_type, period_start, period_end, jurisdiction_id) on public.ledgra_tax_returns to authenticated;

-- The tax that was booked in a period, by account. An entry that only moves tax to and from money pays an
-- earlier return; every other one charges, reclaims or corrects tax, whoever wrote it. What came from older
-- books was returned there.
create function app.booked_tax(p_company_id uuid, p_from date, p_to date)
returns table (account_id uuid, is_output boolean, amount numeric)
language sql stable security definer set search_path = '' as $$
  with tax as materialized (
    select a.id, bool_or(a.is_output) as is_output from (
      select output_account_id as id, true as is_output from public.ledgra_tax_rates where company_id = p_company_id
      union all select input_account_id, false from public.ledgra_tax_rates where company_id = p_company_id
      union all select app.posting_account(p_company_id, 'output_tax'), true
      union all select app.default_account(p_company_id, 'input_tax'), false
    ) a where a.id is not null group by a.id
  ), kinds as materialized (
    select a.id,
      a.id = any (array[app.default_account(p_company_id, 'opening_balance_equity')]) as is_opening,
      a.id not in (select id from tax)
        and coalesce(a.sub_type, '') not in ('cash', 'bank', 'credit_card', 'accounts_payable', 'accounts_receivable', 'other_expense')
        and a.id is distinct from app.default_account(p_company_id, 'clearing')
        and a.id is distinct from app.default_account(p_company_id, 'bank_fees') as is_taxed
    from public.ledgra_accounts a where a.company_id = p_company_id
  ), entries as materialized (
    select e.id from public.ledgra_journal_entries e
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
    join kinds k on k.id = l.account_id
    where e.company_id = p_company_id and e.is_posted and e.date between p_from and p_to
    group by e.id having bool_or(k.is_taxed) and not coalesce(bool_or(k.is_opening), false)
  )
  select t.id, t.is_output, sum(case when t.is_output then 1 else -1 end * (l.base_credit - l.base_debit))
  from entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id join tax t on t.id = l.account_id
  group by t.id, t.is_output
$$;

-- What a return for a period says, in the company's currency: the invoices that were issued, and the tax
-- that the books have for it.
create function app.tax_return_totals(p_company_id uuid, p_from date, p_to date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'sales_subtotal', coalesce(sum(round(subtotal / rate, digits)), 0),
    'tax_collected', coalesce(sum(round(tax_total / rate, digits)), 0),
    'invoice_count', count(*)
  ) || (
    select jsonb_build_object('output_tax', output, 'input_tax', input, 'net_due', output - input) from (
      select coalesce(sum(amount) filter (where is_output), 0) as output, coalesce(sum(amount) filter (where not is_output), 0) as input
      from app.booked_tax(p_company_id, p_from, p_to)) booked
  )
  from (
    select i.subtotal, i.tax_total, coalesce(i.exchange_rate, 1) as rate, app.booked_digits(c.base_currency) as digits
    from public.ledgra_invoices i join public.ledgra_companies c on c.id = i.company_id
    where i.company_id = p_company_id and i.issue_date between p_from and p_to
      and i.status in ('sent', 'viewed', 'partial', 'overdue', 'paid')
  ) invoices
$$;

create function app.guard_tax_return() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.totals := app.tax_return_totals(new.company_id, new.period_start, new.period_end);
    return new;
  elsif old.status <> 'computed' and app.has_finance_company(old.company_id) then
    raise exception 'A return that was filed stays.' using errcode = '23514';
  end if;
  return old;
end $$;
create trigger guard before insert or delete on public.ledgra_tax_returns
  for each row execute function app.guard_tax_return();

-- Takes a return one step on: filed, then paid. Filing sets the tax on purchases off against the tax on
-- sales, whose account then holds what is owed. Where the books have changed since the return was computed,
-- it stays as it is with its new totals, for someone to look at first.
create function public.ledgra_move_tax_return(p_id uuid, p_status text, p_reference text default null) returns setof public.ledgra_tax_returns
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_tax_returns;
  v_totals jsonb;
  v_lines jsonb;
  v_entry uuid;
begin
  select * into v from public.ledgra_tax_returns where id = p_id;
  perform app.require_finance(v.company_id, 'accounting.post');
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_tax_returns where id = p_id for update;
  if (v.status, p_status) not in (('computed', 'filed'), ('filed', 'paid')) then
    raise exception 'This return is % already.', v.status using errcode = 'PT409';
  end if;

  if p_status = 'filed' then
    v_totals := app.tax_return_totals(v.company_id, v.period_start, v.period_end);
    if v_totals <> v.totals then
      return query update public.ledgra_tax_returns set totals = v_totals where id = p_id returning *;
      return;
    end if;
    -- Two authorities may be told of the same days, but their tax is set off once.
    if not exists (
      select from public.ledgra_tax_returns r join public.ledgra_journal_entries e on e.id = r.journal_entry_id
      where r.company_id = v.company_id and e.reversal_id is null
        and r.period_start <= v.period_end and r.period_end >= v.period_start
    ) then
      select jsonb_agg(line) into v_lines from app.booked_tax(v.company_id, v.period_start, v.period_end) t
      cross join lateral (values
        (jsonb_build_object('account_id', app.posting_account(v.company_id, 'output_tax'), 'description', 'Tax on purchases set off',
          case when t.amount > 0 then 'debit' else 'credit' end, abs(t.amount))),
        (jsonb_build_object('account_id', t.account_id, 'description', 'Set off against tax on sales',
          case when t.amount > 0 then 'credit' else 'debit' end, abs(t.amount)))) l (line)
      where not t.is_output and t.amount <> 0;
      if v_lines is not null then
        v_entry := app.post_entry(v.company_id, jsonb_build_object(
          'date', (now() at time zone 'utc')::date, 'source_type', 'tax_return', 'source_id', v.id,
          'reference', nullif(trim(p_reference), ''),
          'description', format('Tax return for %s to %s', v.period_start, v.period_end)), v_lines);
      end if;
    end if;
  end if;
  return query update public.ledgra_tax_returns set
    status = p_status,
    filed_at = case when p_status = 'filed' then now() else filed_at end,
    filing_reference = coalesce(nullif(trim(p_reference), ''), filing_reference),
    journal_entry_id = coalesce(v_entry, journal_entry_id)
  where id = p_id returning *;
end $$;
select app.offer('public.ledgra_move_tax_return(uuid, text, text)', 'authenticated');

-- ---------------------------------------------------------------- exchange rates

-- Units of the quoted currency for one of the base. Rates of a service are everyone's and written by the
-- server; a company's own count for it alone.
create table public.ledgra_fx_rates (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references public.ledgra_companies (id) on delete cascade,
  rate_date date not null,
  base_currency text not null check (base_currency ~ '^[A-Z]{3}$'),
  quote_currency text not null check (quote_currency ~ '^[A-Z]{3}$'),
  rate numeric not null check (rate > 0),
  source text not null default 'manual',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint two_currencies check (base_currency <> quote_currency),
  constraint one_rate_per_day unique nulls not distinct (rate_date, base_currency, quote_currency, source, company_id)
);
create index on public.ledgra_fx_rates (base_currency, rate_date desc);
create index on public.ledgra_fx_rates (company_id);
select app.touches('public.ledgra_fx_rates');
select app.protect_finance('public.ledgra_fx_rates', 'accounting.view', 'accounting.edit');
select app.show_to_finance('public.ledgra_fx_rates');
create policy read_shared on public.ledgra_fx_rates for select to authenticated using (company_id is null);
revoke insert, update on public.ledgra_fx_rates from authenticated;
grant insert (id, company_id, rate_date, base_currency, quote_currency, rate) on public.ledgra_fx_rates to authenticated;
grant update (rate_date, base_currency, quote_currency, rate) on public.ledgra_fx_rates to authenticated;

-- Keeps a day's rates of a service. Asked again on the same day, the later ones hold.
create function public.ledgra_store_fx_rates(p_base_currency text, p_source text, p_rates jsonb) returns integer
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  insert into public.ledgra_fx_rates as r (rate_date, base_currency, quote_currency, rate, source)
  select (now() at time zone 'utc')::date, p_base_currency, key, value::numeric, p_source
  from jsonb_each_text(p_rates) where key <> p_base_currency
  on conflict on constraint one_rate_per_day do update set rate = excluded.rate;
  get diagnostics v_count = row_count;
  return v_count;
end $$;
select app.offer('public.ledgra_store_fx_rates(text, text, jsonb)', 'service_role');

-- The latest rate of each currency on a day, a company's own before a service's. What lies behind the last
-- 500 is too old to value anything by.
create function app.fx_rates_on(p_company_id uuid, p_date date) returns table (currency text, rate numeric)
language sql stable security definer set search_path = '' as $$
  select distinct on (quote_currency) quote_currency, latest.rate from (
    select r.* from public.ledgra_fx_rates r join public.ledgra_companies c on c.id = p_company_id
    where r.base_currency = c.base_currency and r.rate_date <= p_date and (r.company_id is null or r.company_id = c.id)
    order by r.rate_date desc, r.company_id, r.created_at desc limit 500
  ) latest order by quote_currency, rate_date desc, company_id, created_at desc
$$;

-- The rate that documents begin with: the company's currency in units of another one. Null where none is known.
create or replace function app.exchange_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select rate from app.fx_rates_on(p_company_id, p_date) where currency = p_currency),
    (select case when jsonb_typeof(rate) = 'number' and rate::numeric > 0 then rate::numeric end
      from (select settings #> array['fx', 'manual_rates', p_currency] as rate from public.ledgra_companies where id = p_company_id) c))
$$;

create function public.ledgra_exchange_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_finance_companies()) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  return app.exchange_rate(p_company_id, p_currency, p_date);
end $$;
select app.offer('public.ledgra_exchange_rate(uuid, text, date)', 'authenticated');

-- ---------------------------------------------------------------- revaluation

-- Two ways to the same: at the rates that are stored, or at rates that someone typed.
create table public.ledgra_fx_revaluations (
  like app.finance_record including all,
  period_start date not null,
  period_end date not null,
  status text not null default 'draft' check (status in ('draft', 'posted')),
  -- A gain, below 0 a loss, in the company's currency and to the last digit.
  total_unrealized_gl numeric not null default 0,
  rates_used jsonb not null default '{}',
  -- By account, contact and currency: what is open, what it is booked at, and what it gains.
  positions jsonb not null default '[]',
  journal_entry_id uuid,
  constraint period_runs_forward check (period_end >= period_start)
);
create table public.ledgra_currency_revaluations (
  like app.finance_record including all,
  revaluation_date date not null,
  fx_rates jsonb not null check (jsonb_typeof(fx_rates) = 'object' and fx_rates <> '{}'),
  notes text,
  status text not null default 'draft' check (status in ('draft', 'posted')),
  total_unrealized_gl numeric not null default 0,
  positions jsonb not null default '[]',
  journal_entry_id uuid
);
select app.tie_finance(name::regclass, '{"journal_entry_id": "ledgra_journal_entries"}'),
  app.protect_finance(name::regclass, 'accounting.view', 'accounting.edit'), app.audit_finance(name::regclass, 'revaluation', 'accounting', '{positions}')
from unnest('{public.ledgra_fx_revaluations,public.ledgra_currency_revaluations}'::text[]) name;
revoke insert, update on public.ledgra_fx_revaluations, public.ledgra_currency_revaluations from authenticated;
grant insert (id, company_id, period_start, period_end) on public.ledgra_fx_revaluations to authenticated;
grant insert (id, company_id, revaluation_date, fx_rates, notes) on public.ledgra_currency_revaluations to authenticated;

-- What is open in other currencies: invoices and bills that were issued in a period, and bank accounts on
-- its last day. What is owed to others is below 0.
create function app.foreign_balances(p_company_id uuid, p_from date, p_to date)
returns table (kind text, account_id uuid, contact_id uuid, currency text, amount numeric, booked numeric)
language sql stable security definer set search_path = '' as $$
  with company as (select id, base_currency from public.ledgra_companies where id = p_company_id)
  select 'invoices', app.posting_account(c.id, 'receivables'), i.contact_id, i.currency, i.amount_due,
    i.amount_due / coalesce(i.exchange_rate, 1)
  from company c join public.ledgra_invoices i on i.company_id = c.id
  where i.currency <> c.base_currency and i.issue_date between p_from and p_to and i.status in ('sent', 'viewed', 'partial', 'overdue')
  union all
  select 'bills', app.posting_account(c.id, 'payables'), b.contact_id, b.currency, -b.amount_due,
    -b.amount_due / coalesce(b.exchange_rate, 1)
  from company c join public.ledgra_bills b on b.company_id = c.id
  where b.currency <> c.base_currency and b.issue_date between p_from and p_to and b.status in ('awaiting_payment', 'partial', 'overdue')
  union all
  select 'bank', a.account_id, null, a.currency, sum(l.debit - l.credit), sum(l.base_debit - l.base_credit)
  from company c
  join (select distinct company_id, b.account_id, b.currency from public.ledgra_bank_accounts b) a on a.company_id = c.id
  join public.ledgra_journal_lines l on l.account_id = a.account_id
  join public.ledgra_journal_entries e on e.id = l.journal_entry_id and e.is_posted and e.date <= p_to and e.currency = a.currency
  where a.currency <> c.base_currency
  group by a.account_id, a.currency
$$;

create function app.revalue(p_company_id uuid, p_from date, p_to date, p_rates jsonb, out positions jsonb, out total numeric)
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(p order by kind desc, currency, contact_id), '[]'), coalesce(sum(gain), 0) from (
    select kind, account_id, contact_id, b.currency, sum(amount) as amount, sum(booked) as booked, rate,
      sum(amount / rate - booked) as gain
    from app.foreign_balances(p_company_id, p_from, p_to) b
    -- Without a rate there is no gain to tell, and the position says so.
    cross join lateral (select (p_rates ->> b.currency)::numeric as rate) r
    where amount <> 0
    group by kind, account_id, contact_id, b.currency, rate
  ) p
$$;

create function app.work_out_revaluation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if old.status = 'posted' and app.has_finance_company(old.company_id) then
      raise exception 'A revaluation that was posted stays.' using errcode = '23514';
    end if;
    return old;
  elsif tg_table_name = 'ledgra_fx_revaluations' then
    select coalesce(jsonb_object_agg(currency, rate), '{}') into new.rates_used from app.fx_rates_on(new.company_id, new.period_end);
    select * into new.positions, new.total_unrealized_gl
    from app.revalue(new.company_id, new.period_start, new.period_end, new.rates_used);
  else
    select * into new.positions, new.total_unrealized_gl
    from app.revalue(new.company_id, '-infinity', new.revaluation_date, new.fx_rates);
  end if;
  return new;
end $$;
create trigger work_out before insert or delete on public.ledgra_fx_revaluations
  for each row execute function app.work_out_revaluation();
create trigger work_out before insert or delete on public.ledgra_currency_revaluations
  for each row execute function app.work_out_revaluation();

-- Books the gains and losses on their day and takes them back on the next: only a payment makes them real.
-- What was booked for the same day before is counted in, so that a corrected revaluation books the difference
-- and a repeated one nothing.
create function public.ledgra_post_revaluation(p_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_digits int;
  v_lines jsonb;
  v_entry uuid;
begin
  select id, company_id into v from (
    select id, company_id from public.ledgra_fx_revaluations union all
    select id, company_id from public.ledgra_currency_revaluations) r where id = p_id;
  perform app.require_finance(v.company_id, 'accounting.post');
  perform app.lock_books(v.company_id);
  select * into v from (
    select id, company_id, period_end as day, status, positions, journal_entry_id from public.ledgra_fx_revaluations union all
    select id, company_id, revaluation_date, status, positions, journal_entry_id from public.ledgra_currency_revaluations) r where id = p_id;
  if v.status = 'posted' then return v.journal_entry_id; end if;
  select app.booked_digits(base_currency) into v_digits from public.ledgra_companies where id = v.company_id;

  with changes as (
    select account_id, contact_id, sum(gain) as gain from (
      select account_id, contact_id, round(gain, v_digits) as gain
      from jsonb_to_recordset(v.positions) p (account_id uuid, contact_id uuid, gain numeric) where gain is not null
      union all
      select l.account_id, l.contact_id, l.base_credit - l.base_debit
      from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
      where e.company_id = v.company_id and e.source_type = 'fx_revaluation' and e.date = v.day and e.is_posted
        and l.description = 'Unrealised exchange difference'
    ) booked group by account_id, contact_id having sum(gain) <> 0
  ), results as (
    select gain > 0 as is_gain, sum(abs(gain)) as amount from changes group by 1
  )
  select coalesce((select jsonb_agg(jsonb_build_object('account_id', account_id, 'contact_id', contact_id,
      'description', 'Unrealised exchange difference', case when gain > 0 then 'debit' else 'credit' end, abs(gain))) from changes), '[]')
    || coalesce((select jsonb_agg(jsonb_build_object(
      'account_id', app.default_account(v.company_id, case when is_gain then 'unrealized_gain' else 'unrealized_loss' end),
      case when is_gain then 'credit' else 'debit' end, amount)) from results), '[]')
  into v_lines;
  if jsonb_path_exists(v_lines, '$[*] ? (@.account_id == null)') then
    raise exception 'Set the accounts for exchange gains and losses in Multi-currency.' using errcode = '23514';
  elsif v_lines <> '[]' then
    v_entry := app.post_entry(v.company_id, jsonb_build_object('date', v.day, 'source_type', 'fx_revaluation', 'source_id', v.id,
      'description', format('Open balances in other currencies at the rates of %s', v.day)), v_lines);
    perform app.reverse_entry(v_entry, v.day + 1, 'Exchange differences become real with the payment');
  end if;
  update public.ledgra_fx_revaluations set status = 'posted', journal_entry_id = v_entry where id = p_id;
  update public.ledgra_currency_revaluations set status = 'posted', journal_entry_id = v_entry where id = p_id;
  return v_entry;
end $$;
select app.offer('public.ledgra_post_revaluation(uuid)', 'authenticated');

select app.announce('public.ledgra_recurring_journals');
