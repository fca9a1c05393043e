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

-- What a further amount of a document is worth in the company's currency at the document's own rate. The
-- parts add up to the whole, to the cent. Null where the document is in that currency.
create or replace function app.booked_part(p_company_id uuid, p_rate numeric, p_before numeric, p_amount numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round((p_before + p_amount) / p_rate, d) - round(p_before / p_rate, d)
  from (select app.booked_digits(base_currency) as d from public.ledgra_companies where id = p_company_id) c
$$;

-- The rate that documents begin with: the company's currency in units of another one. Null where none is known.
create or replace function app.exchange_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select rate from app.fx_rates_on(p_company_id, p_date) where currency = p_currency),
    (select case when jsonb_typeof(rate) = 'number' and rate::numeric > 0 then rate::numeric end
      from (select settings #> array['fx', 'manual_rates', p_currency] as rate from public.ledgra_companies where id = p_company_id) c))
$$;

-- What was sold, bought and spent: by currency as documents have it, and together in the company's own.
create or replace function public.ledgra_dashboard_summaries(p_company_id uuid, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_month constant date := date_trunc('month', p_today);
begin
  perform app.require_reports(p_company_id);
  return (
    with digits as (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id),
    invoices as (
      select status, currency, issue_date, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((total - tax_total) / coalesce(exchange_rate, 1), n) as base_net,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status in ('sent', 'viewed', 'partial', 'overdue', 'paid') as is_issued,
        status in ('sent', 'viewed', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_invoices, digits where company_id = p_company_id
    ), bills as (
      select status, currency, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status not in ('draft', 'void', 'voided', 'cancelled') as is_billed,
        status in ('awaiting_payment', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_bills, digits where company_id = p_company_id
    ), expenses as (
      select status, currency, amount, round(amount / coalesce(exchange_rate, 1), n) as base, status in ('approved', 'reimbursed') as is_counted
      from public.ledgra_expenses, digits where company_id = p_company_id
    )
    select jsonb_build_object(
      'invoices', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_issued), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'draftCount', count(*) filter (where status = 'draft'), 'count', count(*),
          'thisMonthBase', coalesce(sum(base_net) filter (
            where is_issued and issue_date >= v_month and issue_date < v_month + interval '1 month'), 0),
          'lastMonthBase', coalesce(sum(base_net) filter (
            where is_issued and issue_date < v_month and issue_date >= v_month - interval '1 month'), 0),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from invoices where is_issued group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open and is_late group by 1) c))
        from invoices),
      'bills', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_billed), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'count', count(*), 'billCount', count(*) filter (where is_billed),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from bills where is_billed group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open and is_late group by 1) c))
        from bills),
      'expenses', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_counted), 0),
          'pending', count(*) filter (where status = 'pending'), 'count', count(*) filter (where is_counted),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount) from expenses where is_counted group by 1) c))
        from expenses)));
end $$;
select app.offer('public.ledgra_dashboard_summaries(uuid,date)', 'authenticated');

-- Units of a currency for one of the company's. A sum without it would be wrong, so there is none.
create or replace function app.known_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
declare
  v_rate constant numeric := case
    when p_currency = (select base_currency from public.ledgra_companies where id = p_company_id) then 1
    else app.exchange_rate(p_company_id, p_currency, p_date) end;
begin
  if v_rate is null then
    raise exception 'There is no exchange rate for % on %. Add one under Currencies.', p_currency, p_date using errcode = '23514';
  end if;
  return v_rate;
end $$;

create or replace function public.ledgra_shipping_costs(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  perform app.require_reports(p_company_id);
  return (
    with shipments as materialized (
      select s.id, s.package_id, s.created_at, nullif(trim(s.carrier), '') as carrier, s.cost, coalesce(s.currency, v_base) as currency,
        (s.created_at at time zone 'utc')::date as day, p.sales_order_id, p.contact_id,
        coalesce(p.sales_order_id::text, 'pkg:' || coalesce(s.package_id, s.id)) as key
      from public.ledgra_shipments s left join public.ledgra_packages p on p.id = s.package_id
      where s.company_id = p_company_id
        and (p_from is null or s.created_at >= p_from::timestamp at time zone 'utc')
        and (p_to is null or s.created_at < (p_to + 1)::timestamp at time zone 'utc')
    ), rates as materialized (
      select currency, day, app.known_rate(p_company_id, currency, day) as rate
      from (select distinct currency, day from shipments where cost <> 0) c
    ), carriers as (
      select key, jsonb_agg(carrier order by first, carrier) as names
      from (select key, carrier, min(created_at) as first from shipments where carrier is not null group by 1, 2) c group by 1
    ), orders as (
      select s.key, s.sales_order_id, min(s.contact_id::text)::uuid as contact_id, count(distinct s.package_id) as packages,
        count(*) as shipments, coalesce(sum(round(s.cost / r.rate, app.booked_digits(v_base))), 0) as total_cost
      from shipments s left join rates r using (currency, day) group by 1, 2
    )
    select coalesce(jsonb_agg(jsonb_build_object('key', g.key, 'sales_order_id', g.sales_order_id, 'order_number', coalesce(o.order_number, '—'),
      'customer_name', coalesce(app.customer_name(c), '—'), 'packages', g.packages, 'shipments', g.shipments, 'total_cost', g.total_cost,
      'currency', v_base, 'carriers', coalesce(n.names, '[]')) order by g.total_cost desc, o.order_number, g.key), '[]')
    from orders g
    left join public.ledgra_sales_orders o on o.id = g.sales_order_id
    left join public.ledgra_contacts c on c.id = coalesce(o.contact_id, g.contact_id)
    left join carriers n on n.key = g.key);
end $$;
select app.offer('public.ledgra_shipping_costs(uuid,date,date)', 'authenticated');

-- Whether an address is that of someone who may see a company's reports.
create or replace function app.reads_reports(p_company_id uuid, p_email text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_may boolean := false;
  v_claims text := current_setting('request.jwt.claims', true);
begin
  for v in
    select u.id, u.email from public.ledgra_companies c
    join public.workspace_members m on m.workspace_id = c.workspace_id
    join auth.users u on u.id = m.user_id
    where c.id = p_company_id and lower(u.email) = lower(trim(p_email))
  loop
    -- The rule that holds on the page, asked for this person.
    perform set_config('request.jwt.claims', jsonb_build_object('sub', v.id, 'email', v.email, 'role', 'authenticated')::text, true);
    v_may := v_may or p_company_id = any (app.my_finance_companies('reports.view') || app.my_finance_companies('accounting.view'));
  end loop;
  perform set_config('request.jwt.claims', coalesce(v_claims, ''), true);
  return v_may;
end $$;

-- The next six in the morning by the workspace's clock: any day's, a Monday's, or that of a month's first day.
create or replace function app.next_report_run(p_company_id uuid, p_frequency text) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone((select workspace_id from public.ledgra_companies where id = p_company_id));
  v_now constant timestamp := now() at time zone v_zone;
  v_unit constant text := case p_frequency when 'daily' then 'day' when 'weekly' then 'week' else 'month' end;
  v_next timestamp := date_trunc(v_unit, v_now) + interval '6 hours';
begin
  if v_next <= v_now then v_next := v_next + ('1 ' || v_unit)::interval; end if;
  return v_next at time zone v_zone;
end $$;

-- The largest entry that the caller may post by their own hand; null is any.
create or replace function app.posting_limit(p_company_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select app.setting('fiscora', settings, 'accounting_policy', 'approval_required_over')::numeric
  from public.ledgra_companies
  where id = p_company_id and app.setting('fiscora', settings, 'accounting_policy', 'approval_enabled')::boolean and auth.uid() is not null
    and not p_company_id = any (app.my_finance_companies('accounting.approve'))
$$;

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

-- An amount with its currency, in figures as the company writes them.
create or replace function app.money_text(p_company_id uuid, p_amount numeric, p_currency text) returns text
language sql stable security definer set search_path = '' as $$
  select concat(p_currency, ' ', translate(
    to_char(p_amount, 'FM999,999,999,999,990' || case app.booked_digits(p_currency) when 0 then '' when 3 then '.000' else '.00' end), ',.',
    case settings #>> '{locale,number_format}' when '1.234,56' then '.,' when '1 234,56' then ' ,' when '1''234.56' then '''.' else ',.' end))
  from public.ledgra_companies where id = p_company_id
$$;

create or replace function app.await_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-watch', jsonb_build_object('company_id', new.id), app.next_report_run(new.id, 'daily'), new.id::text);
  return null;
end $$;

create or replace function app.price_lines(p_company_id uuid, p_lines jsonb, p_digits int) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_rounding constant text := (select app.setting('fiscora', settings, 'preferences', 'rounding') from public.ledgra_companies where id = p_company_id);
begin
  with given as (
    select n, line, nullif(line ->> 'quantity', '')::numeric as quantity, coalesce(nullif(line ->> 'unit_price', '')::numeric, 0) as unit_price,
      coalesce(nullif(line ->> 'discount_percent', '')::numeric, 0) as percent,
      coalesce(nullif(line ->> 'discount_amount', '')::numeric, 0) as discount,
      coalesce(nullif(line ->> 'tax_amount', '')::numeric, 0) as tax,
      (select rate from public.ledgra_tax_rates where id = nullif(line ->> 'tax_rate_id', '')::uuid and company_id = p_company_id) as rate
    from jsonb_array_elements(p_lines) with ordinality l (line, n)
  ), priced as (
    select *, app.round_by(quantity * unit_price, p_digits, v_rounding) as gross from given
  ), reduced as (
    select *, case when percent > 0 then app.round_by(gross * percent / 100, p_digits, v_rounding) else round(discount, p_digits) end as off from priced
  )
  select min(format('%s Line %s: %s', lpad(n::text, 6, '0'), n, case
      when coalesce(trim(line ->> 'description'), '') = '' then 'description required'
      when quantity is null or quantity <= 0 then 'quantity must be > 0'
      when unit_price < 0 then 'price must be ≥ 0'
      when percent not between 0 and 100 then 'discount % must be 0–100'
      when off < 0 then 'discount amount must be ≥ 0'
      when off > gross then 'the discount is more than the price'
      when tax < 0 then 'tax must be ≥ 0' end)) filter (where coalesce(trim(line ->> 'description'), '') = ''
        or quantity is null or quantity <= 0 or unit_price < 0 or percent not between 0 and 100 or off < 0 or off > gross or tax < 0) as fault,
    jsonb_agg(line || jsonb_build_object('position', n - 1, 'quantity', quantity, 'unit_price', unit_price,
      'discount_percent', percent, 'discount_amount', off, 'amount', gross - off,
      'tax_amount', coalesce(app.round_by((gross - off) * rate / 100, p_digits, v_rounding), round(tax, p_digits))) order by n) as lines
  into v from reduced;
  if v.fault is not null then raise exception '%', substr(v.fault, 8) using errcode = '23514'; end if;
  return coalesce(v.lines, '[]');
end $$;

-- What an amount in another currency is worth where approvals are asked for. Whoever writes a paper types its rate, and may
-- type or change the company's too. So the dearest of the last month's rates counts, and the latest of a service or of an
-- administrator; while there is none, what the two currencies are roughly worth.
create or replace function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(case when p_currency = c.base_currency then p_total else greatest(p_total / p_rate, p_total / known.rate, p_total / lately.rate,
    p_total / lately.vouched, case when lately.vouched is null
      then p_total * app.rough_rate(c.base_currency) / app.rough_rate(p_currency) end) end, app.booked_digits(c.base_currency))
  from public.ledgra_companies c
  cross join lateral (select case when p_currency <> c.base_currency then app.exchange_rate(c.id, p_currency, current_date) end as rate) known
  cross join lateral (
    select min(rate) filter (where rate_date > current_date - 31) as rate,
      (array_agg(vouched_rate order by rate_date desc, vouched_rate) filter (where vouched_rate is not null))[1] as vouched
    from public.ledgra_fx_rates r
    where r.base_currency = c.base_currency and r.quote_currency = p_currency and (r.company_id is null or r.company_id = c.id)
  ) lately
  where c.id = p_company_id
$$;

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

-- Someone may have been paid under an id of the company's own before HR knew them.
create or replace function app.people_of_hr(p_company_id uuid) returns table (employee_id text, person text)
language sql stable security definer set search_path = '' as $$
  select e.id::text, 'hr-' || h.id
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_employees e on e.company_id = sister.id
  join public.crewden_employees h on h.id = e.crewden_id and h.workspace_id = c.workspace_id
  where c.id = p_company_id
  union
  select e.id::text, 'hr-' || (min(h.id::text))
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_employees e on e.company_id = sister.id and e.crewden_id is null
  join public.crewden_employees h on h.workspace_id = c.workspace_id and lower(trim(h.email)) = lower(trim(e.email))
  where c.id = p_company_id and trim(e.email) <> ''
  group by e.id
$$;

-- Whether anyone but the caller could agree in this company, who isn't one of those it is about either. Whom an admin appointed
-- to pay in HR approves pay runs without a place in the books.
create or replace function app.others_may_approve(p_company_id uuid, p_capability text, variadic p_but uuid[] default '{}') returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.ledgra_companies c
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id <> auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
    left join public.ledgra_roles r on r.id = m.role_id
    where c.id = p_company_id and w.user_id <> all (p_but)
      and (app.role_rank(w.role) >= 3 or app.finance_role_allows(m.role, r.permissions, p_capability)
        or p_capability = 'payroll.approve' and app.role_rank(w.role) > 0 and exists (
          select from public.crewden_roles h where h.workspace_id = w.workspace_id and h.user_id = w.user_id and h.sees_pay)))
$$;

-- The companies in whose workspace nobody works but the caller: there is no one who could approve their hours.
create or replace function app.companies_of_one() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.ledgra_companies c
  where id = any (app.my_finance_companies()) and not exists (
    select from public.workspace_members where workspace_id = c.workspace_id and role <> 'guest' and user_id <> auth.uid())
$$;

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
