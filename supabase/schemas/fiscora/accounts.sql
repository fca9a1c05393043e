create or replace function public.ledgra_account_usage_count(p_account_id uuid) returns bigint
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(company_id, 'accounting.view') from public.ledgra_accounts where id = p_account_id;
  return app.count_account_lines(p_account_id);
end $$;
select app.offer('public.ledgra_account_usage_count(uuid)', 'authenticated');

create or replace function app.guard_account() returns trigger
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
  -- Or one would first stop being a system account, and then go.
  if tg_op = 'UPDATE' then new.is_system := old.is_system; end if;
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

create or replace function app.account_by_code(p_company_id uuid, p_code text) returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_accounts where company_id = p_company_id and lower(trim(code)) = lower(trim(p_code))
$$;

-- The company's account for a purpose: the one it chose, by id or by code, else the one of the starter
-- chart. Null where it has none that is active; whoever posts then says what is missing.
create or replace function app.default_account(p_company_id uuid, p_purpose text) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  v app.default_accounts;
  v_settings jsonb;
  v_code text;
begin
  select * into v from app.default_accounts where purpose = p_purpose;
  if v.purpose is null then raise exception 'There is no default account for "%".', p_purpose; end if;
  select settings into v_settings from public.ledgra_companies where id = p_company_id;
  v_code := coalesce(nullif(trim(v_settings #>> v.setting), ''), v.code, app.setting_defaults() #>> array_prepend('fiscora', v.setting));
  return (
    select id from public.ledgra_accounts
    where company_id = p_company_id and is_active
      and (id::text = v_settings #>> array['default_accounts', p_purpose] or lower(trim(code)) = lower(v_code))
    order by id::text = v_settings #>> array['default_accounts', p_purpose] desc nulls last limit 1);
end $$;

-- The account for a purpose: the company's default, else the first that fits by its kind.
create or replace function app.posting_account(p_company_id uuid, p_purpose text) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id constant uuid := app.default_account(p_company_id, p_purpose);
begin
  if v_id is not null then return v_id; end if;
  return (
    select id from public.ledgra_accounts
    where company_id = p_company_id and is_active and case p_purpose
      when 'receivables' then account_type = 'asset' and sub_type = 'accounts_receivable'
      when 'payables' then account_type = 'liability' and sub_type = 'accounts_payable'
      when 'sales' then account_type = 'revenue'
      when 'output_tax' then account_type = 'liability' and sub_type = 'other_current_liability'
      else false end
    order by p_purpose = 'output_tax' and name ilike '%tax%' desc, code, id limit 1);
end $$;

create or replace function public.ledgra_expense_breakdown(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with expenses as materialized (select * from app.reported_expenses(p_company_id, p_from, p_to))
    select jsonb_build_object(
      'categories', (
        select coalesce(jsonb_agg(g order by total desc, name), '[]') from (
          select a.id, coalesce(a.name, 'Uncategorized') as name, sum(amount) as total, count(*)
          from expenses e left join public.ledgra_accounts a on a.id = e.category_account_id group by 1, 2) g),
      'employees', (
        select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', coalesce(app.person_label(id), 'Unassigned'),
          'total', total, 'count', count) order by total desc), '[]')
        from (select submitted_by as id, sum(amount) as total, count(*) from expenses group by 1) g),
      'projects', (
        select coalesce(jsonb_agg(g order by total desc, name), '[]') from (
          select p.id, coalesce(p.name, 'No Project') as name, sum(amount) as total, count(*)
          from expenses e left join public.ledgra_projects p on p.id = e.project_id group by 1, 2) g)));
end $$;
select app.offer('public.ledgra_expense_breakdown(uuid,date,date)', 'authenticated');

-- Writes a person, a firm, an account or an item that is not there yet.
create or replace function app.import_record(p_company_id uuid, p_kind text, p_record jsonb) returns text
language plpgsql security definer set search_path = '' as $$
begin
  case p_kind
  when 'accounts' then
    insert into public.ledgra_accounts (company_id, code, name, account_type, sub_type, description)
    select p_company_id, nullif(trim(code), ''), name, account_type, sub_type, description
    from jsonb_to_record(p_record) r (code text, name text, account_type text, sub_type text, description text)
    where not exists (select from public.ledgra_accounts a where a.company_id = p_company_id and case when trim(r.code) <> ''
      then lower(trim(a.code)) = lower(trim(r.code)) else lower(trim(a.name)) = lower(trim(r.name)) end);
  when 'contacts' then
    insert into public.ledgra_contacts (company_id, name, contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes)
    select p_company_id, trim(name), contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes
    from jsonb_to_record(p_record) r (name text, contact_type text, email text, phone text, company_name text, tax_id text,
      payment_terms integer, currency text, notes text)
    where not exists (select from public.ledgra_contacts c where c.company_id = p_company_id and lower(c.name) = lower(trim(r.name)));
  else
    insert into public.ledgra_items (company_id, name, sku, description, purchase_description, item_type, unit_price, cost_price, track_inventory)
    select p_company_id, trim(name), sku, description, purchase_description, item_type, unit_price, cost_price, coalesce(track_inventory, false)
    from jsonb_to_record(p_record) r (name text, sku text, description text, purchase_description text, item_type text, unit_price numeric,
      cost_price numeric, track_inventory boolean)
    where not exists (select from public.ledgra_items i where i.company_id = p_company_id and lower(i.name) = lower(trim(r.name)));
  end case;
  return case when found then null else 'already exists' end;
end $$;

-- What moved each equity account, and what income and costs added to them (the row without an account).
create or replace function public.ledgra_equity_movements(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with sums as (
      select account_id, credit - debit as opening, 0::numeric as debits, 0::numeric as credits
      from app.ledger_sums(p_company_id, null, p_from - 1) where p_from is not null
      union all
      select account_id, 0, debit, credit from app.ledger_sums(p_company_id, p_from, p_to)
    )
    select jsonb_agg(r) from (
      select case a.account_type when 'equity' then a.id end as "accountId", case a.account_type when 'equity' then a.code end as code,
        case a.account_type when 'equity' then a.name end as name,
        coalesce(sum(opening), 0) as opening, coalesce(sum(debits), 0) as debits, coalesce(sum(credits), 0) as credits
      from public.ledgra_accounts a left join sums s on s.account_id = a.id
      where a.company_id = p_company_id and a.account_type in ('equity', 'revenue', 'expense') group by 1, 2, 3) r);
end $$;
select app.offer('public.ledgra_equity_movements(uuid,date,date)', 'authenticated');

-- The account that money went to or came from: that of a bank account, or one that is named itself.
create or replace function app.money_account(p_company_id uuid, p_where jsonb) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id uuid := nullif(p_where ->> 'account_id', '');
begin
  if coalesce(p_where ->> 'bank_account_id', '') <> '' then
    select account_id into v_id from public.ledgra_bank_accounts where id = (p_where ->> 'bank_account_id')::uuid and company_id = p_company_id;
    if v_id is null then raise exception 'Bank account not found' using errcode = 'PT404'; end if;
  end if;
  if v_id in (app.posting_account(p_company_id, 'receivables'), app.posting_account(p_company_id, 'payables')) then
    raise exception 'Choose the account that the money went to or came from, not one of open invoices or bills.' using errcode = '23514';
  end if;
  return v_id;
end $$;

-- All accounts on which invoices or bills stand: today's default, and those of before.
create or replace function app.control_accounts(p_company_id uuid, p_kind text) returns setof uuid language sql stable security definer set search_path = '' as $$
  select app.posting_account(p_company_id, case p_kind when 'invoice' then 'receivables' else 'payables' end)
  union
  select l.account_id from public.ledgra_invoices d join public.ledgra_journal_lines l on l.journal_entry_id = d.journal_entry_id and l.debit = d.total
  where p_kind = 'invoice' and d.company_id = p_company_id and d.total > 0
  union
  select app.control_account('bill', to_jsonb(d)) from public.ledgra_bills d
  where p_kind = 'bill' and d.company_id = p_company_id and d.journal_entry_id is not null and d.total > 0
$$;

-- Where an open document stands in the ledger: on the account that its own entry used. The company may have
-- chosen another default since, and what is paid must leave the account that it is owed on.
create or replace function app.control_account(p_kind text, d jsonb) returns uuid language sql stable security definer set search_path = '' as $$
  select account_id from public.ledgra_journal_lines
  where journal_entry_id = (d ->> 'journal_entry_id')::uuid
    and case when p_kind in ('invoice', 'vendor_credit') then debit else credit end = coalesce(d ->> 'total', d ->> 'amount')::numeric
  -- The cost of a bill may come back as a credit of the same amount, but before what is owed.
  order by case when p_kind in ('invoice', 'vendor_credit') then position else -position end limit 1
$$;
