-- A rate that names no accounts uses the company's own for tax, and only one rate is the usual one.
create or replace function app.complete_tax_rate() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.direction <> 'purchases' then
    new.output_account_id := coalesce(new.output_account_id, app.default_account(new.company_id, 'output_tax'));
  end if;
  if new.direction <> 'sales' then
    new.input_account_id := coalesce(new.input_account_id, app.default_account(new.company_id, 'input_tax'));
  end if;
  -- What its documents booked to the accounts that it had until now stays tax.
  if tg_op = 'UPDATE' then
    insert into app.former_tax_accounts (rate_id, account_id, is_output)
    select old.id, id, is_output from (values (old.output_account_id, new.output_account_id, true), (old.input_account_id, new.input_account_id, false))
      a (id, next_id, is_output)
    where id is distinct from next_id and id is not null on conflict do nothing;
  end if;
  if new.is_default and (tg_op = 'INSERT' or not old.is_default) then
    update public.ledgra_tax_rates set is_default = false where company_id = new.company_id and is_default and id <> new.id;
  end if;
  return new;
end $$;

-- What a document was taxed at stays. A changed percentage is a new rate, which takes the place of the old one for new lines.
create or replace function app.replace_used_rate() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new public.ledgra_tax_rates := new;
begin
  if pg_trigger_depth() > 1 or not exists (
    select from public.ledgra_invoice_lines where tax_rate_id = new.id
    union all select from public.ledgra_bill_lines where tax_rate_id = new.id
    union all select from public.ledgra_credit_note_lines where tax_rate_id = new.id
    union all select from public.ledgra_estimate_lines where tax_rate_id = new.id
    union all select from public.ledgra_sales_order_lines where tax_rate_id = new.id
    union all select from public.ledgra_purchase_order_lines where tax_rate_id = new.id
    union all select from public.ledgra_journal_lines where tax_rate_id = new.id
    union all select from public.ledgra_bank_transactions where tax_rate_id = new.id)
  then
    return null;
  end if;
  update public.ledgra_tax_rates set name = old.name, rate = old.rate, is_compound = old.is_compound, is_default = false, is_active = false where id = new.id;
  v_new.id := gen_random_uuid();
  v_new.created_at := clock_timestamp();
  insert into public.ledgra_tax_rates select v_new.*;
  update app.replaced_tax_rates set next_id = v_new.id where next_id = new.id;
  insert into app.replaced_tax_rates (rate_id, next_id) values (new.id, v_new.id);
  update public.ledgra_items set tax_rate_id = v_new.id where tax_rate_id = new.id;
  update public.ledgra_items set purchase_tax_rate_id = v_new.id where purchase_tax_rate_id = new.id;
  -- What will be written by itself, or by a rule, names its rate in its lines.
  update public.ledgra_recurring_schedules set template_data = replace(template_data::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and template_data::text like '%' || new.id || '%';
  update public.ledgra_recurring_journals set lines = replace(lines::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and lines::text like '%' || new.id || '%';
  update public.ledgra_bank_rules set actions = replace(actions::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and actions::text like '%' || new.id || '%';
  return null;
end $$;

-- Lines that are written anew have today's percentage, also where they are copied from an older paper or typed in a window that
-- still offered the old one. Days before the change keep that.
create or replace function app.with_rates_of_day(p_company_id uuid, p_lines jsonb, p_day date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_agg(line || case when r.next_id is not null then jsonb_build_object('tax_rate_id', r.next_id) else '{}' end order by n)
  from jsonb_array_elements(p_lines) with ordinality l (line, n)
  left join (
    select r.rate_id, r.next_id from app.replaced_tax_rates r join public.ledgra_tax_rates t on t.id = r.next_id
    where t.company_id = p_company_id and t.is_active and r.replaced_on <= p_day
  ) r on r.rate_id::text = line ->> 'tax_rate_id' and line ->> 'id' is null
$$;

create or replace function app.guard_tax_return() returns trigger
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

-- Takes a return one step on: filed, then paid. Filing sets the tax on purchases off against the tax on
-- sales, whose account then holds what is owed. Where the books have changed since the return was computed,
-- it stays as it is with its new totals, for someone to look at first.
create or replace function public.ledgra_move_tax_return(p_id uuid, p_status text, p_reference text default null) returns setof public.ledgra_tax_returns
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
select app.offer('public.ledgra_move_tax_return(uuid,text,text)', 'authenticated');

create or replace function public.ledgra_tax_by_rate(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with lines as (
      select tax_rate_id, amount as out_base, tax as out_tax, 0::numeric as in_base, 0::numeric as in_tax
      from app.counted_lines(p_company_id, 'invoice', p_from, p_to)
      union all
      select tax_rate_id, 0, 0, amount, tax from app.counted_lines(p_company_id, 'bill', p_from, p_to)
    )
    select coalesce(jsonb_agg(r order by "outputTax" desc, name), '[]') from (
      select l.tax_rate_id as id, coalesce(t.name, 'No Tax') as name, coalesce(t.rate, 0) as rate, t.region,
        sum(out_base) as "outputBase", sum(out_tax) as "outputTax", sum(in_base) as "inputBase", sum(in_tax) as "inputTax"
      from lines l left join public.ledgra_tax_rates t on t.id = l.tax_rate_id group by 1, 2, 3, 4) r);
end $$;
select app.offer('public.ledgra_tax_by_rate(uuid,date,date)', 'authenticated');

-- Entries dated in a period whose return was filed before they were posted. The next return takes them along,
-- or their tax would be in none, unless a corrected one for their own period was filed since. One for the same
-- days at another authority has them too.
create or replace function app.late_tax_entries(p_company_id uuid, p_from date, p_to date) returns setof uuid
language sql stable security definer set search_path = '' as $$
  select e.id from public.ledgra_journal_entries e
  where e.company_id = p_company_id and e.is_posted and e.date < p_from
    and exists (select from public.ledgra_tax_returns r where r.company_id = p_company_id
      and e.date between r.period_start and r.period_end and r.filed_at < e.posted_at)
    and not exists (select from public.ledgra_tax_returns r where r.company_id = p_company_id
      and r.period_end >= e.date and r.filed_at > e.posted_at and (r.period_start, r.period_end) <> (p_from, p_to))
$$;

create or replace function app.booked_tax(p_company_id uuid, p_from date, p_to date)
returns table (account_id uuid, is_output boolean, amount numeric)
language sql stable security definer set search_path = '' as $$
  with current as materialized (
    select a.id, bool_or(a.is_output) as is_output from (
      select output_account_id as id, true as is_output from public.ledgra_tax_rates where company_id = p_company_id
      union all select input_account_id, false from public.ledgra_tax_rates where company_id = p_company_id
      union all select app.posting_account(p_company_id, 'output_tax'), true
      union all select app.default_account(p_company_id, 'input_tax'), false
    ) a where a.id is not null group by a.id
  ), tax as materialized (
    select id, is_output, null::uuid as rate_id from current
    union all
    -- Of an account that a rate had before, only what its own documents booked there.
    select f.account_id, bool_or(f.is_output), f.rate_id from app.former_tax_accounts f join public.ledgra_tax_rates r on r.id = f.rate_id
    where r.company_id = p_company_id and f.account_id not in (select id from current) group by f.account_id, f.rate_id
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
    left join tax t on t.id = l.account_id and (t.rate_id is null or t.rate_id = l.tax_rate_id)
    cross join lateral (select case when e.source_type = 'reversal' then -1 else 1 end * (l.base_debit - l.base_credit) as moved) m
    where e.company_id = p_company_id and e.is_posted
      and (e.date between p_from and p_to or e.id in (select app.late_tax_entries(p_company_id, p_from, p_to)))
    -- Tax on imports stands alone: customs are paid it, or it is owed and deductible at once. What settles a return
    -- takes both kinds of tax down.
    group by e.id having not coalesce(bool_or(k.is_opening), false) and (bool_or(k.is_taxed)
      or sum(m.moved) filter (where not t.is_output) > 0 and coalesce(sum(m.moved) filter (where t.is_output), 0) <= 0)
  )
  select t.id, t.is_output, sum(case when t.is_output then 1 else -1 end * (l.base_credit - l.base_debit))
  from entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
  join tax t on t.id = l.account_id and (t.rate_id is null or t.rate_id = l.tax_rate_id)
  group by t.id, t.is_output
$$;

create or replace function app.tax_return_totals(p_company_id uuid, p_from date, p_to date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'sales_subtotal', coalesce(sum(round(subtotal / rate, digits)), 0),
    'tax_collected', coalesce(sum(round(tax_total / rate, digits)), 0),
    'invoice_count', coalesce(sum(n), 0)
  ) || (
    select case when count(*) > 0 then jsonb_build_object('late_entries', count(*)) else '{}' end
    from app.late_tax_entries(p_company_id, p_from, p_to) late (entry_id)
    where exists (select from public.ledgra_journal_lines where journal_entry_id = late.entry_id and account_id in (
      select account_id from app.booked_tax(p_company_id, p_from, p_to)))
  ) || (
    select jsonb_build_object('output_tax', output, 'input_tax', input, 'net_due', output - input) from (
      select coalesce(sum(amount) filter (where is_output), 0) as output, coalesce(sum(amount) filter (where not is_output), 0) as input
      from app.booked_tax(p_company_id, p_from, p_to)) booked
  )
  from (
    select d.n, d.n * i.subtotal as subtotal, d.n * i.tax_total as tax_total, coalesce(i.exchange_rate, 1) as rate,
      app.booked_digits(c.base_currency) as digits
    from (
      select id, 1 as n from app.reported_documents(p_company_id, 'invoice', p_from, p_to) where status in ('sent', 'viewed', 'partial', 'overdue', 'paid')
      union all select id, -1 from app.voided_later(p_company_id, 'invoice', p_from, p_to)
    ) d join public.ledgra_invoices i on i.id = d.id join public.ledgra_companies c on c.id = i.company_id
  ) invoices
$$;
