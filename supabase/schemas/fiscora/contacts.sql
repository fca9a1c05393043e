-- Columns that follow from other records. What a form sends back with the rest changes nothing.
create or replace function app.keep_columns() returns trigger language plpgsql set search_path = '' as $$
begin
  return jsonb_populate_record(new, (
    select jsonb_object_agg(name, case tg_op when 'UPDATE' then to_jsonb(old) -> name else '0' end) from unnest(tg_argv[0]::text[]) name));
end $$;

-- What each supplier billed in a period, for the lists that tax offices ask for.
create or replace function public.ledgra_billed_vendors(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(v order by total desc, name), '[]') from (
      select c.id as "contactId", c.name, nullif(trim(c.tax_id), '') as "taxId", sum(d.total) as total, sum(d.n) as bills
      from (
        select contact_id, total, 1 as n from app.reported_documents(p_company_id, 'bill', p_from, p_to) where status <> 'void'
        union all select contact_id, -total, 0 from app.voided_later(p_company_id, 'bill', p_from, p_to)
      ) d
      join public.ledgra_contacts c on c.id = d.contact_id and c.contact_type in ('vendor', 'both') group by c.id) v);
end $$;
select app.offer('public.ledgra_billed_vendors(uuid,date,date)', 'authenticated');

-- What each customer brought in ("income"), or what went to each supplier, as bills and as expenses.
create or replace function public.ledgra_contact_revenue(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with documents as (
      select contact_id, total, paid, due, 0::numeric as bills, 0::numeric as expenses, 1 as n
      from app.reported_documents(p_company_id, 'invoice', p_from, p_to) where p_kind = 'income' and status not in ('void', 'cancelled')
      union all
      select contact_id, total, 0, 0, total, 0, 1
      from app.reported_documents(p_company_id, 'bill', p_from, p_to) where p_kind <> 'income' and status <> 'void'
      union all
      select contact_id, -total, 0, 0, case p_kind when 'income' then 0 else -total end, 0, 0
      from app.voided_later(p_company_id, case p_kind when 'income' then 'invoice' else 'bill' end, p_from, p_to)
      union all
      select contact_id, amount, 0, 0, 0, amount, 1
      from app.reported_expenses(p_company_id, p_from, p_to) where p_kind <> 'income' and status in ('approved', 'reimbursed')
      union all
      select contact_id, amount, 0, 0, 0, amount, n from app.expenses_taken_back(p_company_id, p_from, p_to) where p_kind <> 'income'
    ), sums as (
      select coalesce(d.contact_id::text, '__none__') as "contactId", coalesce(c.name, 'Unassigned') as name, sum(n) as count,
        sum(total) as total, sum(paid) as paid, sum(due) as due, sum(bills) as "billTotal", sum(expenses) as "expenseTotal"
      from documents d left join public.ledgra_contacts c on c.id = d.contact_id group by 1, 2
    )
    select jsonb_build_object('rows', coalesce(jsonb_agg(s order by total desc, name, "contactId"), '[]'), 'grandTotal', coalesce(sum(total), 0))
    from sums s);
end $$;
select app.offer('public.ledgra_contact_revenue(uuid,text,date,date)', 'authenticated');

create or replace function app.customer_name(p_contact public.ledgra_contacts) returns text language sql immutable set search_path = '' as $$
  select coalesce(nullif(trim(p_contact.display_name), ''), nullif(trim(p_contact.company_name), ''), p_contact.name)
$$;

-- Customers with customers below them. Their invoices count together, drafts and void ones too.
create or replace function public.ledgra_sub_customers(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with parents as materialized (
      select parent_contact_id as id, count(*) as subs from public.ledgra_contacts
      where company_id = p_company_id and parent_contact_id is not null group by 1
    ), invoices as (
      select coalesce(c.parent_contact_id, c.id) as parent_id, round(i.total / rate, n) as total, round(i.amount_paid / rate, n) as paid
      from public.ledgra_invoices i
      join public.ledgra_contacts c on c.id = i.contact_id
      cross join lateral (select coalesce(i.exchange_rate, 1) as rate) r
      cross join (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id) d
      where i.company_id = p_company_id and (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
    )
    select jsonb_build_object('parentCount', (select count(*) from parents), 'rows', coalesce(jsonb_agg(r
      order by combined_invoiced desc, parent_name, parent_id), '[]'))
    from (
      select p.id as parent_id, app.customer_name(c) as parent_name, p.subs as sub_count, i.combined_invoiced, i.combined_paid,
        i.combined_outstanding
      from parents p join public.ledgra_contacts c on c.id = p.id
      join (select parent_id, sum(total) as combined_invoiced, sum(paid) as combined_paid,
          sum(total - paid) as combined_outstanding
        from invoices group by 1) i on i.parent_id = p.id) r);
end $$;
select app.offer('public.ledgra_sub_customers(uuid,date,date)', 'authenticated');

-- In which areas a contact has papers.
create or replace function app.contact_sides(p_contact_id uuid) returns setof text
language sql stable security definer set search_path = '' as $$
  select 'purchases' where exists (select from public.ledgra_bills where contact_id = p_contact_id)
    or exists (select from public.ledgra_purchase_orders where contact_id = p_contact_id)
    or exists (select from public.ledgra_vendor_credits where contact_id = p_contact_id)
    or exists (select from public.ledgra_recurring_schedules where contact_id = p_contact_id and source_type = 'bill')
    or exists (select from public.ledgra_contact_bank_details where id = p_contact_id)
  union all
  select 'sales' where exists (select from public.ledgra_invoices where contact_id = p_contact_id)
    or exists (select from public.ledgra_sales_orders where contact_id = p_contact_id)
    or exists (select from public.ledgra_credit_notes where contact_id = p_contact_id)
    or exists (select from public.ledgra_retainers where contact_id = p_contact_id)
$$;

-- Makes one contact of two. Everything that names the first names the second from then on, posted entries
-- included; the first stays as an archived record that says where it went. Its way into the portal isn't
-- handed on: whoever had it would read the other's papers too.
create or replace function public.ledgra_merge_contacts(p_source_id uuid, p_target_id uuid) returns setof public.ledgra_contacts
language plpgsql security definer set search_path = '' as $$
declare
  s public.ledgra_contacts;
  t public.ledgra_contacts;
  v record;
  v_number text;
begin
  select * into s from public.ledgra_contacts where id = p_source_id;
  select * into t from public.ledgra_contacts where id = p_target_id and company_id = s.company_id;
  if s.id is null then raise exception 'Contact not found' using errcode = 'PT404'; end if;
  -- What they are called is changed by anyone who sells or buys. Their papers say whose they are.
  if 'customer' in (s.contact_type, t.contact_type) or 'both' in (s.contact_type, t.contact_type)
    or exists (select from app.contact_sides(s.id) where contact_sides = 'sales')
  then
    perform app.require_finance(s.company_id, 'sales.post');
  end if;
  if 'vendor' in (s.contact_type, t.contact_type) or 'both' in (s.contact_type, t.contact_type)
    or exists (select from app.contact_sides(s.id) where contact_sides = 'purchases')
  then
    perform app.require_finance(s.company_id, 'purchases.post');
  end if;
  perform app.lock_books(s.company_id);
  -- The two are taken in one order, whoever merges which way.
  perform from public.ledgra_contacts where id in (s.id, t.id) order by id for update;
  select * into s from public.ledgra_contacts where id = p_source_id;
  select * into t from public.ledgra_contacts where id = p_target_id;
  if t.id is null or t.company_id <> s.company_id then
    raise exception 'Contact not found' using errcode = 'PT404';
  elsif s.id = t.id then
    raise exception 'Choose another contact to merge with.' using errcode = '23514';
  elsif s.merged_into_id is not null or t.merged_into_id is not null then
    raise exception '% was merged already.', case when s.merged_into_id is not null then s.name else t.name end using errcode = 'PT409';
  elsif s.contact_type <> t.contact_type and 'both' not in (s.contact_type, t.contact_type) then
    raise exception 'A customer and a vendor are merged once one of them is both.' using errcode = '23514';
  end if;
  select a.bill_number into v_number from public.ledgra_bills a join public.ledgra_bills b on b.bill_number = a.bill_number
  where a.contact_id = s.id and b.contact_id = t.id and a.status <> 'void' and b.status <> 'void' limit 1;
  if v_number is not null then
    raise exception 'Both have a bill %. Void or delete the one that is there twice.', v_number using errcode = 'PT409';
  end if;

  perform set_config('app.is_merging_contacts', 'on', true);
  update public.ledgra_contacts set parent_contact_id = nullif(s.parent_contact_id, t.id) where id = t.id and parent_contact_id = s.id;
  for v in
    select c.conrelid::regclass as name, a.attname as link
    from pg_constraint c join pg_attribute a on a.attrelid = c.conrelid and a.attnum = any (c.conkey) and a.attname <> 'company_id'
    where c.contype = 'f' and c.confrelid = 'public.ledgra_contacts'::regclass and c.conrelid::regclass::text !~ 'ledgra_portal_|bank_details'
    order by 1, 2
  loop
    -- A bank month that was signed off and sealed keeps its lines as they are.
    execute format('update %s set %I = $1 where %2$I = $2', v.name, v.link)
      || case when v.name = 'public.ledgra_bank_transactions'::regclass then ' and app.sealed_report(bank_account_id, date) is null' else '' end
    using t.id, s.id;
  end loop;
  -- What is booked by a plan or a rule names its contact within.
  update public.ledgra_recurring_journals set lines = replace(lines::text, s.id::text, t.id::text)::jsonb
  where company_id = t.company_id and strpos(lines::text, s.id::text) > 0;
  update public.ledgra_bank_rules set actions = replace(actions::text, s.id::text, t.id::text)::jsonb
  where company_id = t.company_id and strpos(actions::text, s.id::text) > 0;
  perform set_config('app.is_merging_contacts', '', true);

  update public.ledgra_contacts set is_active = false, merged_into_id = t.id, parent_contact_id = null where id = s.id;
  update public.ledgra_contacts set
    contact_type = case when s.contact_type = t.contact_type then t.contact_type else 'both' end,
    email = coalesce(nullif(trim(t.email), ''), s.email), phone = coalesce(nullif(trim(t.phone), ''), s.phone),
    company_name = coalesce(nullif(trim(t.company_name), ''), s.company_name),
    tags = (select array_agg(tag order by n) from (
      select tag, min(n) as n from unnest(t.tags || s.tags) with ordinality x (tag, n) where trim(tag) <> '' group by tag) tags)
  where id = t.id;
  perform app.log_finance(t.company_id, 'contact', t.id::text, 'merged', jsonb_build_object('from', s.name, 'from_id', s.id));
  return query select * from public.ledgra_contacts where id = t.id;
end $$;
select app.offer('public.ledgra_merge_contacts(uuid,uuid)', 'authenticated');

-- Whoever sells deletes contacts, and where a supplier is paid would go along.
create or replace function app.keep_paid_contact() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.ledgra_contact_bank_details where id = old.id) then perform app.require_finance(old.company_id, 'purchases.post'); end if;
  return old;
end $$;

-- Only the function above says where a record went, and from there it doesn't come back.
create or replace function app.keep_merged() returns trigger language plpgsql set search_path = '' as $$
begin
  new.merged_into_id := case tg_op when 'UPDATE' then old.merged_into_id end;
  if new.merged_into_id is not null and new.is_active then
    raise exception '% was merged into another contact.', new.name using errcode = 'PT409';
  end if;
  return new;
end $$;

-- The names of a company's contacts or bank accounts, to choose among, for whoever has anything to do in it.
create or replace function public.ledgra_names(p_company_id uuid, p_kind text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_finance_companies()) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  return case p_kind
    when 'contacts' then (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'company_id', company_id, 'name', name, 'display_name', display_name,
        'company_name', company_name, 'contact_type', contact_type, 'is_active', is_active) order by name, id), '[]')
      from public.ledgra_contacts where company_id = p_company_id)
    when 'bank_accounts' then (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'company_id', company_id, 'account_name', account_name,
        'account_id', account_id, 'currency', currency, 'is_active', is_active) order by account_name, id), '[]')
      from public.ledgra_bank_accounts where company_id = p_company_id) end;
end $$;
select app.offer('public.ledgra_names(uuid,text)', 'authenticated');

-- What a contact owes is always the sum of their open documents, each as the books hold it: what is open of one that is paid in
-- part is its total less what was paid, both rounded.
create or replace function app.follow_balance() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_sign constant int := tg_argv[0];
  v_old numeric := 0;
  v_new numeric := 0;
begin
  if tg_op <> 'INSERT' and old.status <> 'draft' then
    v_old := v_sign * app.booked_part(old.company_id, coalesce(old.exchange_rate, 1), old.amount_paid, old.amount_due);
  end if;
  if tg_op <> 'DELETE' and new.status <> 'draft' then
    v_new := v_sign * app.booked_part(new.company_id, coalesce(new.exchange_rate, 1), new.amount_paid, new.amount_due);
  end if;
  if tg_op = 'UPDATE' and old.contact_id = new.contact_id then
    if v_old <> v_new then
      update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new - v_old where id = new.contact_id;
    end if;
    return null;
  end if;
  if v_old <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance - v_old where id = old.contact_id; end if;
  if v_new <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new where id = new.contact_id; end if;
  return null;
end $$;
