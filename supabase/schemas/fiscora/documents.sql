create or replace function app.payment_parts(p_kind text, d jsonb, p_amount numeric) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_due constant numeric := d ->> 'amount_due';
  v_settled constant numeric := least(p_amount, v_due);
  v_step constant text := case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end;
begin
  if coalesce(p_amount, 0) <= 0 then
    raise exception 'Payment amount must be greater than zero' using errcode = '23514';
  elsif d ->> 'status' in ('void', 'cancelled') then
    raise exception 'Cannot apply payment to a % %', replace(d ->> 'status', 'void', 'voided'), p_kind using errcode = 'PT409';
  elsif p_kind = 'bill' and d ->> 'status' = 'draft' then
    raise exception 'Draft bills cannot be paid' using errcode = 'PT409';
  elsif p_amount > v_due + app.smallest_amount(d ->> 'currency') then
    raise exception 'Payment (%) exceeds balance due (%)', to_char(p_amount, 'FM999999999999990.00'), to_char(v_due, 'FM999999999999990.00')
      using errcode = '23514';
  end if;
  return app.part(v_step, case p_kind when 'invoice' then 'receivable' else 'payable' end, v_settled, jsonb_build_object(
      'contact_id', d -> 'contact_id', 'account_id', app.control_account(p_kind, d),
      'base', app.booked_part((d ->> 'company_id')::uuid, (d ->> 'exchange_rate')::numeric, (d ->> 'amount_paid')::numeric, v_settled)))
    || app.part(v_step, 'rounding', p_amount - v_settled);
end $$;

create or replace function app.use_credit(p_kind text, p_id uuid, p_use jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  c jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := c ->> 'company_id';
  v_target constant text := case p_kind when 'vendor_credit' then 'bill' else 'invoice' end;
  v_is_refund constant boolean := p_use ->> 'bank_account_id' is not null;
  v_step constant text := case when v_is_refund then 'customer_credit_refunded' when p_kind = 'vendor_credit' then 'vendor_credit_applied'
    else 'customer_credit_applied' end;
  v_left constant numeric := c ->> 'amount_remaining';
  v_amount numeric := round((p_use ->> 'amount')::numeric, app.booked_digits(c ->> 'currency'));
  d jsonb;
  v_date constant date := coalesce((p_use ->> 'date')::date, (now() at time zone 'utc')::date);
  v_id constant uuid := gen_random_uuid();
  v_entry uuid;
  v_parts jsonb;
begin
  if coalesce(v_amount, 0) <= 0 then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif c ->> 'status' <> 'open' then
    raise exception 'This credit is %.', c ->> 'status' using errcode = 'PT409';
  elsif v_amount - v_left > app.smallest_amount(c ->> 'currency') then
    raise exception 'Amount exceeds available credit ($%)', to_char(v_left, 'FM999999999999990.00') using errcode = '23514';
  elsif v_is_refund and p_kind = 'vendor_credit' then
    raise exception 'A vendor credit is used on bills.' using errcode = '22023';
  end if;
  v_amount := least(v_amount, v_left);
  if not v_is_refund then
    d := app.take_document(v_target, (p_use ->> (v_target || '_id'))::uuid);
    if d ->> 'company_id' <> c ->> 'company_id' or d ->> 'contact_id' is distinct from c ->> 'contact_id' then
      raise exception 'The credit belongs to someone else.' using errcode = '23514';
    elsif d ->> 'currency' <> c ->> 'currency' then
      raise exception 'The credit is in %, the % in %.', c ->> 'currency', v_target, d ->> 'currency' using errcode = '23514';
    elsif d ->> 'status' in ('draft', 'void', 'cancelled') then
      raise exception 'This % is %.', v_target, d ->> 'status' using errcode = 'PT409';
    elsif v_amount - (d ->> 'amount_due')::numeric > app.smallest_amount(c ->> 'currency') then
      raise exception 'Amount exceeds selected % balance.', v_target using errcode = '23514';
    end if;
    v_amount := least(v_amount, (d ->> 'amount_due')::numeric);
  end if;

  v_parts := app.part(v_step, 'credit', v_amount, jsonb_build_object('account_id', app.control_account(p_kind, c), 'base', app.booked_part(v_company, (c ->> 'exchange_rate')::numeric,
      (c ->> 'amount_applied')::numeric + coalesce((c ->> 'amount_refunded')::numeric, 0), v_amount)))
    || case when v_is_refund then app.part(v_step, 'money', v_amount, jsonb_build_object('account_id', app.money_account(v_company, p_use)))
      else app.part(v_step, case v_target when 'bill' then 'payable' else 'receivable' end, v_amount,
        jsonb_build_object('account_id', app.control_account(v_target, d), 'base', app.booked_part(v_company, (d ->> 'exchange_rate')::numeric, (d ->> 'amount_paid')::numeric, v_amount))) end;
  v_entry := app.post_parts(v_company, jsonb_build_object('date', v_date,
      'description', case when v_is_refund then 'Refund of ' || (c ->> 'number') else format('%s applied to %s', c ->> 'number', d ->> 'number') end,
      'reference', coalesce(nullif(p_use ->> 'reference', ''), c ->> 'number'), 'source_type', 'credit_use', 'source_id', v_id,
      'currency', c ->> 'currency', 'contact_id', c ->> 'contact_id', 'exchange_rate', case when c ->> 'exchange_rate' is not null then
        coalesce((p_use ->> 'exchange_rate')::numeric, app.exchange_rate(v_company, c ->> 'currency', v_date), (c ->> 'exchange_rate')::numeric) end),
    v_parts);
  perform app.write_row('ledgra_credit_uses', jsonb_build_object('id', v_id, 'company_id', v_company, p_kind || '_id', p_id, 'amount', v_amount,
      'date', v_date, 'reference', nullif(trim(p_use ->> 'reference'), ''), 'journal_entry_id', v_entry)
    || case when v_is_refund then jsonb_build_object('bank_account_id', p_use ->> 'bank_account_id')
      else jsonb_build_object(v_target || '_id', d ->> 'id') end);
  perform app.settle_credit(p_kind, p_id);
  if not v_is_refund then perform app.settle(v_target, (d ->> 'id')::uuid); end if;
  return v_id;
end $$;

create or replace function app.number_documents(p_sequence_type text, p_table regclass, p_column text) returns void
language sql set search_path = '' as $$
  insert into app.numbered select p_sequence_type, relname, p_column from pg_class where oid = p_table
$$;

create or replace function app.is_numbered(p_company_id uuid, p_sequence_type text, p_number text) returns boolean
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

-- Ties columns of a table to the records of the same company that they name. The keys are checked when the
-- transaction ends, so that a company can go with all it has.
create or replace function app.link_finance(p_table regclass, p_links jsonb) returns void language plpgsql set search_path = '' as $$
declare v record;
begin
  for v in select key, value from jsonb_each_text(p_links) loop
    execute format('alter table %s add constraint %I foreign key (%I, company_id)
      references public.%I (id, company_id) deferrable initially deferred',
      p_table, (select relname from pg_class where oid = p_table) || '_' || v.key || '_fkey', v.key, v.value);
    continue when exists (
      select from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = i.indkey[0]
      where i.indrelid = p_table and a.attname = v.key);
    execute format('create index on %s (%I) where %2$I is not null', p_table, v.key);
  end loop;
end $$;

-- The same for lines, which go with the record they belong to.
create or replace function app.tie_finance_lines(p_table regclass, p_column text, p_parent text, p_links jsonb default '{}') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.tie_finance(p_table, p_links);
  execute format('alter table %s add constraint %I foreign key (%I, company_id) references public.%I (id, company_id) on delete cascade',
    p_table, (select relname from pg_class where oid = p_table) || '_' || p_column || '_fkey', p_column, p_parent);
  execute format('create index on %s (%I)', p_table, p_column);
end $$;

create or replace function app.guard_status() returns trigger language plpgsql set search_path = '' as $$
declare
  v_steps constant jsonb := tg_argv[0];
begin
  if not v_steps ? new.status then
    raise exception 'There is no status "%".', new.status using errcode = '23514';
  elsif tg_op = 'UPDATE' and new.status <> old.status and not v_steps -> old.status ? new.status then
    raise exception 'This is %, so it can''t become %.', replace(old.status, '_', ' '), replace(new.status, '_', ' ')
      using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;

-- The statuses of a table and the steps from each to the next, whoever takes them.
create or replace function app.allow_steps(p_table regclass, p_steps jsonb) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create trigger guard_status before insert or update of status on %s
    for each row execute function app.guard_status(%L)', p_table, p_steps);
end $$;

-- Writes the columns that a row names and leaves the others as they are.
create or replace function app.write_row(p_table text, p_row jsonb) returns uuid language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_columns constant text := (select string_agg(quote_ident(key), ', ') from jsonb_object_keys(p_row) key);
begin
  if p_row ->> 'id' is not null then
    execute format('update public.%1$I set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $1))
      where id = ($1 ->> ''id'')::uuid returning id', p_table, v_columns) into v_id using p_row;
  end if;
  if v_id is null then
    execute format('insert into public.%1$I (%2$s) select %2$s from jsonb_populate_record(null::public.%1$I, $1) returning id',
      p_table, v_columns) into v_id using p_row;
  end if;
  return v_id;
end $$;

create or replace function app.part(p_step text, p_part text, p_amount numeric, p_more jsonb default '{}') returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_array(p_more || jsonb_build_object('step', p_step, 'part', p_part, 'amount', p_amount))
$$;

-- A document as it stands, for changing, with the books of its company taken first.
create or replace function app.take_document(p_kind text, p_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  k record;
  v_company uuid;
  v jsonb;
begin
  select d.label, n.table_name, n.column_name into k from app.document_kinds d join app.numbered n on n.sequence_type = d.kind where d.kind = p_kind;
  if k.label is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
  execute format('select company_id from public.%I where id = $1', k.table_name) into v_company using p_id;
  if v_company is null then raise exception '% not found', k.label using errcode = 'PT404'; end if;
  perform app.lock_books(v_company);
  execute format('select to_jsonb(t) || jsonb_build_object(''number'', %I) from public.%I t where id = $1 for update', k.column_name, k.table_name)
  into v using p_id;
  if v is null then raise exception '% not found', k.label using errcode = 'PT404'; end if;
  return v;
end $$;

create or replace function app.document_row(p_kind text, p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare v jsonb;
begin
  execute format('select to_jsonb(t) from public.%I t where id = $1', (select table_name from app.numbered where sequence_type = p_kind)) into v using p_id;
  return v;
end $$;

-- Whoever takes a document from one status to the next needs to be allowed to post, where that posts.
create or replace function app.require_step(p_company_id uuid, p_kind text, p_status text) returns void
language sql stable security definer set search_path = '' as $$
  select app.require_finance(p_company_id, area || case
    when kind in ('estimate', 'sales_order', 'purchase_order') or kind || ' ' || p_status = any ('{invoice viewed,invoice cancelled,invoice draft,
      delivery_note draft,delivery_note packed,delivery_note delivered,delivery_note cancelled,sales_return cancelled,payment_run cancelled}')
    then '.edit' else '.post' end)
  from app.document_kinds where kind = p_kind
$$;

create or replace function public.ledgra_move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_step((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, p_kind, p_status);
  perform app.move_document(p_kind, p_id, p_status, p_details);
  return app.document_row(p_kind, p_id);
end $$;
select app.offer('public.ledgra_move_document(text,uuid,text,jsonb)', 'authenticated');

-- The next paper from a document, with one press: an estimate's invoice or sales_order, an order's
-- delivery_note or invoice, a delivery note's invoice, a purchase order's bill.
create or replace function public.ledgra_make_next(p_kind text, p_id uuid, p_to text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, area || '.edit')
  from app.document_kinds where kind = p_kind;
  v_id := app.make_next(p_kind, p_id, p_to);
  return app.document_row(p_to, v_id);
end $$;
select app.offer('public.ledgra_make_next(text,uuid,text)', 'authenticated');

-- Uses a credit_note, retainer or vendor_credit: amount with invoice_id or bill_id, or with bank_account_id to pay it back.
create or replace function public.ledgra_use_credit(p_kind text, p_id uuid, p_use jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  if p_kind not in ('credit_note', 'retainer', 'vendor_credit') then raise exception 'There are no credits called "%".', p_kind using errcode = '22023'; end if;
  perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, case p_kind when 'vendor_credit' then 'purchases.post' else 'sales.post' end);
  perform app.use_credit(p_kind, p_id, p_use);
  return app.document_row(p_kind, p_id);
end $$;
select app.offer('public.ledgra_use_credit(text,uuid,jsonb)', 'authenticated');

-- How many documents stand at each status, and what they come to, by currency. Those past their due date
-- count as "overdue".
create or replace function public.ledgra_document_stats(p_company_id uuid, p_kind text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_table constant text := (select table_name from app.numbered where sequence_type = p_kind);
  v_is_due constant boolean := p_kind in ('invoice', 'bill');
  v jsonb;
begin
  perform app.require_finance(p_company_id, area || '.view') from app.document_kinds where kind = p_kind and is_priced;
  if not found then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
  execute format('select coalesce(jsonb_agg(s), ''[]'') from (
    select %s as status, currency, count(*) as count, sum(total) as total, %s as due
    from public.%I where company_id = $1 group by 1, 2) s',
    case when v_is_due then 'case when status = any (''{sent,viewed,partial,awaiting_payment}'') and due_date < $2 then ''overdue'' else status end'
      else 'status' end,
    case when v_is_due then 'sum(amount_due)' else '0' end, v_table)
  into v using p_company_id, (now() at time zone 'utc')::date;
  return v;
end $$;
select app.offer('public.ledgra_document_stats(uuid,text)', 'authenticated');

-- What was posted or sent stays; a draft may be thrown away.
create or replace function app.keep_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.status <> 'draft' and app.has_finance_company(old.company_id) then
    raise exception 'Only drafts can be deleted. Void it instead.' using errcode = 'PT409';
  end if;
  return old;
end $$;

-- Saves a document and, where a status is given, takes it there in the same transaction. Totals, payments and
-- links to other records are the database's to write.
create or replace function public.ledgra_save_document(
  p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null, p_status text default null, p_details jsonb default '{}'
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb := p_document;
  v_lines jsonb;
  v_key text;
  v_id uuid;
begin
  -- As many rows as any other request writes: everyone else waits for it.
  if jsonb_array_length(p_lines) > 5000 then
    raise exception 'A document has at most 5,000 lines.' using errcode = '22023';
  end if;
  select * into k from app.document_kinds where kind = p_kind;
  perform app.require_finance(p_company_id, coalesce(k.area, 'sales') || '.edit');
  select key into v_key from jsonb_object_keys(p_document) key
  where key ~ '^(company_id|status|subtotal|total|.*_total|amount_.*|created_.*|updated_at|journal_.*|converted_.*|linked_.*|source_.*|sent_at|paid_at|posted_at|received_at|processed_at|exported_at|approval_status|refund_amount|refund_credit_note_id|total_amount|line_count)$'
    and not (key = 'total' and p_kind = 'credit_note') limit 1;
  if v_key is not null then
    raise exception '"%" follows from the rest of the document.', v_key using errcode = '22023';
  elsif k.kind not in ('delivery_note', 'sales_return', 'payment_run', 'goods_receipt') and coalesce(p_document ->> 'contact_id', '') = ''
    and (p_document ->> 'id' is null or p_document ? 'contact_id') then
    raise exception '% is required', case k.area when 'purchases' then 'Vendor' else 'Customer' end using errcode = '23514';
  elsif k.is_priced and p_lines = '[]' or k.is_priced and p_lines is null and p_document ->> 'id' is null and p_kind <> 'credit_note' then
    raise exception 'At least one line is required' using errcode = '23514';
  end if;
  -- A credit without lines is an amount alone.
  if p_kind = 'credit_note' and p_lines is null and v_document ? 'total' then
    if coalesce((v_document ->> 'total')::numeric, 0) <= 0 then
      raise exception 'Total must be greater than zero' using errcode = '23514';
    end if;
    v_document := v_document || jsonb_build_object('subtotal', v_document -> 'total');
  end if;
  if p_lines is not null then
    select coalesce(jsonb_agg(line - '{received_cost,accrued_cost,quantity_received,shipped_quantity}'::text[] order by n), '[]') into v_lines
    from jsonb_array_elements(p_lines) with ordinality l (line, n);
  end if;
  v_id := app.save_document(p_company_id, p_kind, v_document, v_lines);
  if p_status is not null then
    perform app.require_step(p_company_id, p_kind, p_status);
    perform app.move_document(p_kind, v_id, p_status, p_details);
  end if;
  return app.document_row(p_kind, v_id);
end $$;
select app.offer('public.ledgra_save_document(uuid,text,jsonb,jsonb,text,jsonb)', 'authenticated');

-- What a document here is stored with, and no more.
create or replace function app.stock_header(p_company_id uuid, p_header jsonb, p_keys text[]) returns jsonb
language plpgsql immutable set search_path = '' as $$
begin
  perform app.require_keys(p_header, p_keys);
  return jsonb_strip_nulls(p_header) || jsonb_build_object('company_id', p_company_id);
end $$;

-- As many as any other request writes: everyone else waits for it.
create or replace function app.require_modest_lines(p_count integer) returns void language plpgsql immutable set search_path = '' as $$
begin
  if p_count > 5000 then
    raise exception 'At most 5,000 lines can be posted at once.' using errcode = '22023';
  end if;
end $$;

-- Whether a text names a document: "INV-10" isn't named by "INV-1001".
create or replace function app.names_document(p_text text, p_number text) returns boolean
language sql immutable set search_path = '' as $$
  select length(p_number) > 2 and p_text ~* ('(^|[^[:alnum:]])' || regexp_replace(p_number, '([^[:alnum:]])', '\\\1', 'g') || '($|[^[:alnum:]])')
$$;

create or replace function app.trade_document_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'invoice ' || invoice_number from public.ledgra_invoices where journal_entry_id = p_entry_id
  union all select 'bill ' || bill_number from public.ledgra_bills where journal_entry_id = p_entry_id
  union all select 'credit note ' || credit_number from public.ledgra_credit_notes where journal_entry_id = p_entry_id
  union all select 'retainer ' || retainer_number from public.ledgra_retainers where journal_entry_id = p_entry_id
  union all select 'vendor credit ' || credit_number from public.ledgra_vendor_credits where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_invoice_payments where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_bill_payments where journal_entry_id = p_entry_id
  union all select 'the use of a credit' from public.ledgra_credit_uses where journal_entry_id = p_entry_id
  union all select 'a movement of stock' from public.ledgra_stock_movements where journal_entry_id = p_entry_id
  union all select 'return ' || r.rma_number
  from public.ledgra_journal_entries e join public.ledgra_sales_returns r on r.id = e.source_id
  where e.id = p_entry_id and e.source_type = 'sales_return' and e.source_step = 'refunded' and r.status = 'refunded'
  union all select 'a landed cost' from public.ledgra_landed_costs where journal_entry_id = p_entry_id
  limit 1
$$;
