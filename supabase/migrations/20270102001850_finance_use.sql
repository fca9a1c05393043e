-- What living in the finance product showed to be wrong or missing.

-- ---------------------------------------------------------------- the books a company begins with

-- Books a list of events in their order, as people would from the screens: entries by hand (`lines`), invoices
-- and bills (`kind`, under a `key`), their payments (`pays` names that key) and goods that come and go (`goods`).
create function app.begin_books(p_company_id uuid, p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_kind text;
  v_id uuid;
  v_contact uuid;
  v_made jsonb := '{}';
  v_type text;
begin
  for v in select value from jsonb_array_elements(p_events) loop
    if v ? 'pays' then
      v_kind := v_made #>> array[v ->> 'pays', 'kind'];
      v_id := v_made #>> array[v ->> 'pays', 'id'];
      perform app.record_payment(v_kind, v_id, jsonb_build_object('payment_date', v ->> 'date', 'payment_method', 'bank_transfer',
        'amount', app.document_row(v_kind, v_id) -> 'amount_due', 'account_id', app.account_by_code(p_company_id, '1010')));
    elsif v ? 'kind' then
      v_kind := v ->> 'kind';
      v_type := case v_kind when 'invoice' then 'customer' else 'vendor' end;
      select id into v_contact from public.ledgra_contacts
      where company_id = p_company_id and name = v ->> 'contact' and contact_type = v_type;
      if v_contact is null then
        insert into public.ledgra_contacts (company_id, name, contact_type) values (p_company_id, v ->> 'contact', v_type)
        returning id into v_contact;
      end if;
      v_id := app.save_document(p_company_id, v_kind, jsonb_build_object('contact_id', v_contact, 'issue_date', v ->> 'date',
        'due_date', v ->> 'due_date'), (
          select jsonb_agg(jsonb_build_object('description', line -> 'description', 'quantity', line -> 'quantity',
            'unit_price', line -> 'unit_price', 'account_id', app.account_by_code(p_company_id, line ->> 'code'), 'tax_rate_id', (
              select id from public.ledgra_tax_rates where company_id = p_company_id and rate = (line ->> 'rate')::numeric
              order by position limit 1)) order by n)
          from jsonb_array_elements(v -> 'lines') with ordinality l (line, n)));
      perform app.move_document(v_kind, v_id, case v_kind when 'invoice' then 'sent' else 'awaiting_payment' end);
      v_made := v_made || jsonb_build_object(v ->> 'key', jsonb_build_object('kind', v_kind, 'id', v_id));
    elsif v ? 'goods' then
      if app.default_warehouse(p_company_id) is null then
        insert into public.ledgra_warehouses (company_id, name, is_default) values (p_company_id, 'Main warehouse', true);
      end if;
      insert into public.ledgra_items (company_id, name, unit_price, track_inventory)
      select p_company_id, good ->> 'name', coalesce((good ->> 'unit_price')::numeric, 0), true
      from jsonb_array_elements(v -> 'goods') good
      where not exists (select from public.ledgra_items where company_id = p_company_id and name = good ->> 'name');
      v_type := case when (v #>> '{goods,0,quantity}')::numeric > 0 then 'grn' else 'sale' end;
      perform app.move_stock(p_company_id, v_type, jsonb_build_object('date', v ->> 'date', 'description', v ->> 'description',
          'source_type', 'stock', 'source_id', gen_random_uuid()), (
        select jsonb_agg(jsonb_build_object('item_id', i.id, 'warehouse_id', app.default_warehouse(p_company_id),
          'quantity_delta', good -> 'quantity', 'unit_cost', good -> 'unit_cost') order by n)
        from jsonb_array_elements(v -> 'goods') with ordinality g (good, n)
        join public.ledgra_items i on i.company_id = p_company_id and i.name = good ->> 'name'));
    else
      perform app.post_entry(p_company_id, v - '{lines,created_by,overrides_lock}'::text[], (
        select jsonb_agg(line - 'code' || jsonb_build_object('account_id', app.account_by_code(p_company_id, line ->> 'code')) order by n)
        from jsonb_array_elements(v -> 'lines') with ordinality l (line, n)));
    end if;
  end loop;
end $$;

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

-- ---------------------------------------------------------------- amounts and rates

-- The digits in which books are kept; a dinar has a thousand parts.
create or replace function app.booked_digits(p_currency text) returns int language sql immutable set search_path = '' as $$
  select case
    when p_currency = any ('{BIF,CLP,DJF,GNF,ISK,JPY,KMF,KRW,PYG,RWF,UGX,VND,VUV,XAF,XOF,XPF}') then 0
    when p_currency = any ('{BHD,JOD,KWD,LYD,OMR,TND}') then 3
    else 2 end
$$;

-- Entries that one transaction writes are listed in the order in which they were posted.
alter table public.ledgra_journal_entries alter column created_at set default clock_timestamp();

-- A document in another currency is worth what its money was on its own day, not on the day it is typed in.
create or replace function app.save_document(p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  k record;
  v_base text;
  v_old jsonb;
  v_row jsonb := p_document || jsonb_build_object('company_id', p_company_id);
  v_lines jsonb := p_lines;
  v_line jsonb;
  v_id uuid := p_document ->> 'id';
  v_kept uuid[];
begin
  select d.*, n.table_name, n.column_name into k
  from app.document_kinds d join app.numbered n on n.sequence_type = d.kind where d.kind = p_kind;
  if k.kind is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;

  if v_id is not null then
    execute format('select to_jsonb(t) from public.%I t where id = $1 and company_id = $2 for update', k.table_name)
    into v_old using v_id, p_company_id;
    if v_old is null then
      raise exception '% not found', k.label using errcode = 'PT404';
    elsif v_old ->> 'status' <> 'draft' then
      raise exception 'Only draft %s can be edited', lower(k.label) using errcode = 'PT409';
    end if;
  end if;
  if coalesce(trim(v_row ->> k.column_name), '') = '' then
    v_row := v_row - k.column_name;
    if v_old is null then
      v_row := v_row || jsonb_build_object(k.column_name, app.next_number(p_company_id, p_kind, k.prefix));
    end if;
  end if;
  if v_old is null then v_row := '{"status": "draft"}' || v_row; end if;

  if exists (select from pg_attribute where attrelid = ('public.' || k.table_name)::regclass and attname = 'exchange_rate') then
    if k.kind <> 'goods_receipt' then
      v_row := v_row || jsonb_build_object('currency', coalesce(nullif(v_row ->> 'currency', ''), v_old ->> 'currency', v_base));
      if v_row ->> 'currency' = v_base then
        v_row := v_row || '{"exchange_rate": null}';
      elsif coalesce(v_row ->> 'exchange_rate', '') = '' and (v_old is null or v_old ->> 'currency' <> v_row ->> 'currency') then
        v_row := v_row || jsonb_build_object('exchange_rate', app.exchange_rate(p_company_id, v_row ->> 'currency',
          coalesce(v_row ->> 'issue_date', v_row ->> 'return_date', v_old ->> 'issue_date', current_date::text)::date));
      end if;
    end if;
  end if;

  if k.is_priced and p_lines is not null then
    v_lines := app.price_lines(p_company_id, case when p_kind = 'sales_order' then (
      select coalesce(jsonb_agg(l - 'discount_pct' || jsonb_build_object('discount_percent', coalesce(l -> 'discount_pct', l -> 'discount_percent')) order by n), '[]')
      from jsonb_array_elements(p_lines) with ordinality x (l, n)) else p_lines end, app.booked_digits(v_row ->> 'currency'));
    if v_lines <> '[]' then
      v_row := v_row || (
        select jsonb_build_object('subtotal', sum(l.amount), 'discount_total', sum(l.discount_amount), 'tax_total', sum(l.tax_amount),
          'total', sum(l.amount + l.tax_amount))
        from jsonb_populate_recordset(null::app.document_line, v_lines) l);
    end if;
  end if;
  v_id := app.write_row(k.table_name, v_row);

  if v_lines is not null and k.lines_table is not null then
    -- A line that stays keeps its id, since others may name it.
    execute format('delete from public.%1$I where %2$I = $1 and id <> all ($2)', k.lines_table, k.parent_column)
    using v_id, (select coalesce(array_agg((l ->> 'id')::uuid) filter (where l ->> 'id' is not null), '{}') from jsonb_array_elements(v_lines) l);
    execute format('select array_agg(id) from public.%1$I where %2$I = $1', k.lines_table, k.parent_column) into v_kept using v_id;
    for v_line in select l || jsonb_build_object('position', n - 1, 'company_id', p_company_id, k.parent_column, v_id)
      from jsonb_array_elements(v_lines) with ordinality x (l, n) order by n
    loop
      if not coalesce((v_line ->> 'id')::uuid = any (v_kept), false) then v_line := v_line - 'id'; end if;
      if p_kind = 'sales_order' then
        v_line := v_line - 'discount_percent' || jsonb_build_object('discount_pct', v_line -> 'discount_percent');
      end if;
      perform app.write_row(k.lines_table, v_line);
    end loop;
  end if;

  if p_kind = 'sales_return' and v_lines is not null then
    update public.ledgra_sales_return_lines set amount = round(quantity * unit_price, 4) where return_id = v_id;
    update public.ledgra_sales_returns set refund_amount = (
      select coalesce(sum(quantity * unit_price + tax_amount), 0) from public.ledgra_sales_return_lines where return_id = v_id) where id = v_id;
  elsif p_kind = 'payment_run' and v_lines is not null then
    update public.ledgra_payment_run_lines l set vendor_id = b.contact_id from public.ledgra_bills b where b.id = l.bill_id and l.run_id = v_id;
    update public.ledgra_payment_runs set (total_amount, line_count) = (
      select coalesce(sum(amount), 0), count(*) from public.ledgra_payment_run_lines where run_id = v_id) where id = v_id;
  end if;
  return v_id;
end $$;
