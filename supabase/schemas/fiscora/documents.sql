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
      using errcode = '23514', detail = 'more_than_owed';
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
  v_step constant text := case when v_is_refund and p_kind = 'vendor_credit' then 'vendor_credit_refunded'
    when v_is_refund then 'customer_credit_refunded' when p_kind = 'vendor_credit' then 'vendor_credit_applied'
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
  -- What left the stock is booked, and so is what comes back.
  if p_kind = 'delivery_note' and p_status = 'cancelled' and app.document_row(p_kind, p_id) ->> 'status' in ('shipped', 'delivered') then
    perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, 'sales.post');
  end if;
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
  -- A credit is for what was taxed then.
  if p_kind in ('invoice', 'bill', 'estimate', 'sales_order', 'purchase_order') and v_lines <> '[]' then
    v_lines := app.with_rates_of_day(p_company_id, v_lines, coalesce(p_document ->> 'issue_date', p_document ->> 'order_date', current_date::text)::date);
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

-- A document in another currency is worth what its money was on its own day, not on the day it is typed in.
create or replace function app.save_document(p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  k record;
  v_base text;
  v_old jsonb;
  v_row jsonb := p_document || jsonb_build_object('company_id', p_company_id);
  v_day jsonb;
  v_lines jsonb := p_lines;
  v_line jsonb;
  v_id uuid := p_document ->> 'id';
  v_kept uuid[];
  v_bought jsonb;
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
      elsif coalesce(v_row ->> 'exchange_rate', '') = '' and (v_old is null or p_document ? 'exchange_rate' or v_old ->> 'currency' <> v_row ->> 'currency') then
        -- Without a rate of its own, a document is booked at that of its day.
        v_day := coalesce(v_old, '{}') || jsonb_strip_nulls(v_row);
        v_row := v_row || jsonb_build_object('exchange_rate', app.exchange_rate(p_company_id, v_row ->> 'currency',
          coalesce(v_day ->> 'issue_date', v_day ->> 'order_date', v_day ->> 'payment_date', v_day ->> 'return_date', current_date::text)::date));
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
    v_bought := app.what_is_bought(v_id);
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
    -- Whoever agreed to chairs didn't agree to a holiday at the same price.
    if v_bought <> app.what_is_bought(v_id) then perform app.end_requests(v_id); end if;
  end if;

  if p_kind = 'sales_return' and v_lines is not null then
    update public.ledgra_sales_return_lines set amount = round(quantity * unit_price, 4) where return_id = v_id;
    update public.ledgra_sales_returns set refund_amount = (
      select coalesce(sum(quantity * unit_price + tax_amount), 0) from public.ledgra_sales_return_lines where return_id = v_id) where id = v_id;
  elsif p_kind = 'bill' and v_lines is not null then
    perform app.name_ordered_goods(v_id);
  elsif p_kind = 'payment_run' and v_lines is not null then
    update public.ledgra_payment_run_lines l set vendor_id = b.contact_id from public.ledgra_bills b where b.id = l.bill_id and l.run_id = v_id;
    update public.ledgra_payment_runs set (total_amount, line_count) = (
      select coalesce(sum(amount), 0), count(*) from public.ledgra_payment_run_lines where run_id = v_id) where id = v_id;
  end if;
  return v_id;
end $$;

-- Takes a document to its next status and does what belongs to that step, all or nothing.
create or replace function app.move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_from constant text := d ->> 'status';
  v_due constant numeric := d ->> 'amount_due';
  v_today constant date := (now() at time zone 'utc')::date;
  v jsonb := '{}';
  v_note uuid;
  v_parts jsonb;
begin
  if v_from = p_status then return; end if;
  if p_status = 'void' and p_kind <> 'payment_run' then
    if coalesce((d ->> 'amount_paid')::numeric, 0) + coalesce((d ->> 'amount_applied')::numeric, 0) + coalesce((d ->> 'amount_refunded')::numeric, 0) > 0 then
      raise exception '% is paid or used in part. Take that back first.', d ->> 'number' using errcode = 'PT409';
    end if;
    if p_kind = 'invoice' then perform app.refuse_credited(p_id); end if;
    if d ->> 'journal_entry_id' is not null then
      perform app.take_entry_back((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason', (p_details ->> 'date')::date);
    end if;
  end if;

  case p_kind || ' ' || p_status
  when 'invoice sent' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_invoice(p_id), 'sent_at', now()); end if;
  when 'invoice paid' then
    if v_from = 'draft' then perform app.move_document(p_kind, p_id, 'sent'); end if;
    if v_due > app.smallest_amount(d ->> 'currency') then
      perform app.record_payment('invoice', p_id, jsonb_build_object('amount', v_due, 'payment_date', v_today, 'payment_method', 'manual',
        'reference', 'Marked paid') || p_details);
      return;
    end if;
    v := jsonb_build_object('paid_at', now());
  when 'bill awaiting_payment' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_bill(p_id)); end if;
  when 'credit_note open' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_credit_note(p_id)); end if;
  when 'retainer open', 'vendor_credit open' then
    if v_from = 'draft' then
      v := jsonb_build_object('journal_entry_id', app.post_parts(v_company, jsonb_build_object('date', d ->> 'issue_date',
          'description', case p_kind when 'retainer' then 'Retainer ' else 'Vendor credit ' end || (d ->> 'number'), 'reference', d ->> 'number',
          'source_type', p_kind, 'source_id', p_id, 'currency', d ->> 'currency', 'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        app.part(p_kind, 'credit', (d ->> 'amount')::numeric) || app.part(p_kind, case p_kind when 'retainer' then 'money' else 'cost' end,
          (d ->> 'amount')::numeric, jsonb_build_object('account_id', coalesce(app.money_account(v_company, p_details), (d ->> 'account_id')::uuid)))));
    end if;
  when 'delivery_note shipped' then
    update public.ledgra_delivery_notes set ship_date = coalesce((p_details ->> 'date')::date, ship_date, v_today) where id = p_id;
    v := jsonb_build_object('journal_entry_id', app.ship_delivery_note(p_id));
  when 'delivery_note delivered' then
    v := jsonb_build_object('delivered_date', greatest(v_today, (d ->> 'ship_date')::date));
  when 'delivery_note cancelled' then
    if v_from in ('shipped', 'delivered') then perform app.take_delivery_back(p_id, (p_details ->> 'date')::date); end if;
  when 'goods_receipt posted' then
    v := jsonb_build_object('journal_entry_id', app.post_goods_receipt(p_id), 'posted_at', now());
  when 'goods_receipt cancelled' then
    if v_from = 'posted' then perform app.post_goods_receipt(p_id, -1, (p_details ->> 'date')::date); end if;
  when 'sales_return received' then
    v := jsonb_build_object('journal_entry_id', app.receive_return(p_id), 'received_at', now());
  when 'purchase_order cancelled' then
    if exists (select from public.ledgra_purchase_order_lines l, app.unbilled_goods(l.id) u where l.po_id = p_id and u.quantity < 0) then
      raise exception 'Goods of this order are billed and still to come. Void the bill first.' using errcode = 'PT409';
    end if;
  when 'sales_return refunded' then
    if exists (select from public.ledgra_invoices where id = (d ->> 'original_invoice_id')::uuid and status in ('void', 'cancelled')) then
      raise exception 'The invoice of this return is void, so nothing was paid for the goods.' using errcode = 'PT409';
    end if;
    if d ->> 'refund_method' = 'credit_note' then
      v_note := app.save_document(v_company, 'credit_note', jsonb_build_object('contact_id', d -> 'contact_id', 'invoice_id', d -> 'original_invoice_id',
        'reason', trim(format('RMA %s: %s', d ->> 'number', d ->> 'reason')), 'issue_date', d -> 'return_date', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate'),
        app.returned_lines(p_id));
      v := jsonb_build_object('refund_credit_note_id', v_note);
    else
      v_parts := app.sales_parts('return_repaid', 'Return ' || (d ->> 'number'), app.returned_lines(p_id), 0, 0);
      perform app.post_parts(v_company, jsonb_build_object('date', coalesce((p_details ->> 'date')::date, v_today), 'description', 'Refund of return ' || (d ->> 'number'),
          'reference', d ->> 'number', 'source_type', 'sales_return', 'source_id', p_id, 'source_step', 'refunded', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        v_parts || app.part('return_repaid', 'money', (select sum((p ->> 'amount')::numeric) from jsonb_array_elements(v_parts) p),
          jsonb_build_object('account_id', app.money_account(v_company, p_details))));
    end if;
  when 'payment_run processed' then
    v := jsonb_build_object('journal_entry_id', app.process_payment_run(p_id), 'processed_at', now());
  when 'payment_run void' then
    perform app.take_payments_back((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason', (p_details ->> 'date')::date);
  else null;
  end case;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), v || jsonb_build_object('id', p_id, 'status', p_status));
end $$;

create or replace function app.tell_of_document() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_is_invoice constant boolean := tg_table_name = 'ledgra_invoices';
  d constant jsonb := to_jsonb(new);
  v_name constant text := concat(case when v_is_invoice then 'Invoice ' else 'Bill ' end, coalesce(d ->> 'invoice_number', d ->> 'bill_number'),
    case when v_is_invoice then ' for ' else ' of ' end || (select name from public.ledgra_contacts where id = new.contact_id));
  v_event text;
  v_word text;
begin
  for v_event, v_word in select * from (values
    (case when tg_op = 'INSERT' then 'invoice.created' end, 'was written'),
    (case when tg_op = 'UPDATE' and d ->> 'status' <> 'cancelled' and to_jsonb(old) ->> 'status' = 'draft'
      then case when v_is_invoice then 'invoice.sent' else 'bill.received' end end, case when v_is_invoice then 'was sent' else 'came in' end),
    (case when tg_op = 'UPDATE' and d ->> 'status' = 'paid' then case when v_is_invoice then 'invoice.paid' else 'bill.paid' end end, 'was paid')
  ) happened (event, word) where event is not null loop
    perform app.tell_finance(new.company_id, v_event, jsonb_build_object('id', new.id, 'number', coalesce(d ->> 'invoice_number', d ->> 'bill_number'),
      'status', new.status, 'currency', new.currency, 'total', new.total, 'amount_due', d -> 'amount_due',
      'text', format('%s %s: %s.', v_name, v_word, app.money_text(new.company_id, new.total, new.currency))));
  end loop;
  return null;
end $$;

-- To void a document reverses its entry, and this one's is the opening entry of everything.
create or replace function app.keep_opening_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.entry_of(new.company_id, 'opening_balance', new.company_id) is not null then
    raise exception 'This came with the opening balances. Give a credit for it instead.' using errcode = 'PT409';
  end if;
  return new;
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

-- Makes the next paper from one: a draft, but for the order that an estimate becomes. Both know each other
-- afterwards, and nothing becomes the same paper twice.
create or replace function app.make_next(p_kind text, p_id uuid, p_to text) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_today constant date := (now() at time zone 'utc')::date;
  v_step constant text := p_kind || ' ' || p_to;
  v_terms int;
  v_next jsonb;
  v_lines jsonb;
  v_refusal text;
  v_id uuid;
begin
  select payment_terms into v_terms from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid;
  v_lines := case when v_step = 'delivery_note invoice' then app.delivered_lines(p_id)
    when v_step = 'sales_order delivery_note' then (
      select jsonb_agg(jsonb_build_object('item_id', item_id, 'description', description, 'quantity', quantity - shipped_quantity,
        'sales_order_line_id', id) order by position)
      from public.ledgra_sales_order_lines where order_id = p_id and quantity > shipped_quantity and fulfillment_method = 'stock')
    when v_step = 'invoice delivery_note' then app.undelivered_goods(p_id)
    else app.open_lines(p_kind, p_id, p_to) end;
  v_refusal := case
    when v_step in ('estimate invoice', 'estimate sales_order') then case
      when coalesce(d ->> 'converted_invoice_id', d ->> 'converted_sales_order_id') is not null then 'This estimate was already converted.'
      when d ->> 'status' not in ('accepted', 'sent') then 'Send the estimate first: only sent or accepted ones are converted.'
      when v_lines is null then 'This estimate has no lines.'
      when (d ->> 'expiry_date')::date < v_today then 'This estimate has expired.' end
    when v_step = 'sales_order invoice' then case
      when d ->> 'converted_invoice_id' is not null then 'Already converted'
      when d ->> 'status' = 'cancelled' then 'Cancelled orders cannot be converted'
      when not exists (select from public.ledgra_sales_order_lines where order_id = p_id) then 'Order has no lines'
      when v_lines is null then 'Everything on this order is invoiced with its delivery notes.' end
    when v_step = 'sales_order delivery_note' then case
      when d ->> 'status' = 'cancelled' then 'This order is cancelled.'
      when v_lines is null then 'Everything on this order is packed or shipped.' end
    when v_step = 'invoice delivery_note' then case when v_lines is null then 'Nothing on this invoice is still to leave the stock.' end
    when v_step = 'delivery_note invoice' then case
      when d ->> 'invoice_id' is not null then 'This delivery note is already invoiced.'
      when exists (
        select from public.ledgra_sales_orders o join public.ledgra_invoices v on v.id = o.converted_invoice_id
        where o.id = (d ->> 'sales_order_id')::uuid and v.status not in ('void', 'cancelled')
      ) then 'These goods were invoiced with their order.'
      when d ->> 'status' not in ('shipped', 'delivered') then 'Ship the delivery note before invoicing it.'
      when v_lines is null then 'This delivery note has no quantities to invoice.' end
    when v_step = 'purchase_order bill' then case
      when d ->> 'linked_bill_id' is not null then 'PO already has a linked bill'
      when not exists (select from public.ledgra_purchase_order_lines where po_id = p_id) then 'PO has no lines to convert'
      when d ->> 'status' = 'cancelled' then 'Cannot convert a cancelled PO'
      when d ->> 'status' = 'draft' then 'Send the PO before converting to a bill'
      when v_lines is null then 'Nothing on this PO was received that isn''t billed.' end
    else 'This can''t be made from the other.' end;
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409'; end if;

  v_next := jsonb_build_object('contact_id', d -> 'contact_id', 'notes', d -> 'notes') || case p_to
    when 'invoice' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(case when p_kind = 'delivery_note' then v_terms end, 30))
    when 'bill' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(v_terms, 30), 'purchase_order_id', p_id)
    when 'sales_order' then jsonb_build_object('issue_date', v_today, 'status', 'open', 'source_estimate_id', p_id)
    -- Goods leave on the day of their sale, also when that is written up later.
    else case p_kind when 'invoice' then jsonb_build_object('invoice_id', p_id, 'ship_date', least((d ->> 'issue_date')::date, v_today))
      else jsonb_build_object('sales_order_id', p_id, 'ship_date', (
        select least(issue_date, v_today) from public.ledgra_invoices where id = (d ->> 'converted_invoice_id')::uuid)) end end;
  if p_kind = 'delivery_note' then
    v_next := v_next || coalesce(
      (select jsonb_build_object('currency', currency, 'salesperson_id', salesperson_id, 'exchange_rate',
         coalesce(app.exchange_rate(v_company, currency, v_today), exchange_rate))
       from public.ledgra_sales_orders where id = (d ->> 'sales_order_id')::uuid),
      (select jsonb_build_object('currency', currency) from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid), '{}');
  elsif p_to <> 'delivery_note' then
    v_next := v_next || jsonb_build_object('currency', d -> 'currency', 'terms', d -> 'terms',
        -- Each paper is booked at the rate of its own day.
        'exchange_rate', coalesce(app.exchange_rate(v_company, d ->> 'currency', v_today), (d ->> 'exchange_rate')::numeric))
      || case when d ? 'salesperson_id' then jsonb_build_object('salesperson_id', d -> 'salesperson_id') else '{}' end;
  end if;
  v_id := app.save_document(v_company, p_to, v_next, v_lines);

  case v_step
  when 'estimate invoice' then
    update public.ledgra_estimates set status = 'converted', converted_invoice_id = v_id where id = p_id;
  when 'estimate sales_order' then
    update public.ledgra_estimates set status = 'accepted', converted_sales_order_id = v_id where id = p_id;
  when 'sales_order invoice' then
    update public.ledgra_sales_orders set status = 'closed', converted_invoice_id = v_id where id = p_id;
  when 'delivery_note invoice' then
    update public.ledgra_delivery_notes set invoice_id = v_id where id = p_id;
  when 'purchase_order bill' then
    update public.ledgra_purchase_orders set linked_bill_id = v_id where id = p_id;
  else null;
  end case;
  return v_id;
end $$;

-- The lines of a document as a further one takes them over, each for the quantity that is still open. A tax
-- that was typed goes along in proportion; the rest is worked out again.
create or replace function app.open_lines(p_kind text, p_id uuid, p_to text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_digits constant int := app.booked_digits(app.document_row(p_kind, p_id) ->> 'currency');
  v_lines jsonb;
begin
  select * into k from app.document_kinds where kind = p_kind;
  execute format('select jsonb_agg(l order by position) from public.%I l where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  return (
    select jsonb_agg(jsonb_build_object('item_id', l -> 'item_id', 'description', coalesce(nullif(trim(l ->> 'description'), ''), i.name, 'Item'),
        'quantity', o.quantity, 'unit_price', l -> 'unit_price', 'discount_percent', coalesce(l -> 'discount_percent', l -> 'discount_pct'),
        'discount_amount', round((l ->> 'discount_amount')::numeric * o.quantity / (l ->> 'quantity')::numeric, v_digits),
        'tax_rate_id', l -> 'tax_rate_id', 'tax_amount', round((l ->> 'tax_amount')::numeric * o.quantity / (l ->> 'quantity')::numeric, v_digits),
        'account_id', l -> 'account_id', 'project_id', l -> 'project_id')
      || case p_to when 'bill' then jsonb_build_object('po_line_id', l -> 'id') else '{}' end order by n)
    from jsonb_array_elements(v_lines) with ordinality x (l, n)
    left join public.ledgra_items i on i.id = (l ->> 'item_id')::uuid
    cross join lateral (select (l ->> 'quantity')::numeric - case p_kind
      -- What its delivery notes have billed isn't billed with the order again.
      when 'sales_order' then (
        select coalesce(sum(d.quantity), 0) from public.ledgra_delivery_note_lines d
        join public.ledgra_delivery_notes n on n.id = d.delivery_note_id join public.ledgra_invoices v on v.id = n.invoice_id
        where d.sales_order_line_id = (l ->> 'id')::uuid and v.status not in ('void', 'cancelled'))
      -- Goods are billed as they come; what is never received counts as it was ordered.
      when 'purchase_order' then case when i.track_inventory then greatest((l ->> 'quantity')::numeric - (l ->> 'quantity_received')::numeric, 0) else 0 end + (
        select coalesce(sum(b.quantity), 0) from public.ledgra_bill_lines b join public.ledgra_bills v on v.id = b.bill_id
        where b.po_line_id = (l ->> 'id')::uuid and v.status <> 'void')
      else 0 end as quantity) o
    where o.quantity > 0);
end $$;
