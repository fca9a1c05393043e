-- Moving over from another accounting program, and the portal in which customers and suppliers read their
-- own papers.

-- ---------------------------------------------------------------- documents from before these books

-- What came from another program is in the opening balances: it posts nothing, and only what is paid from
-- here on does. A draft is no part of them, and is sent and posted like any other.
do $$
declare v_table text;
begin
  foreach v_table in array '{ledgra_invoices,ledgra_bills}'::text[] loop
    execute format('alter table public.%I
      -- What was paid of it before; null for a document of these books.
      add column paid_before numeric check (paid_before >= 0),
      -- By what it is known when its file is imported again.
      add column import_key text,
      add constraint draft_is_new check (paid_before is null or status <> ''draft''),
      add unique (company_id, import_key)', v_table);
  end loop;
end $$;

-- What is paid of an invoice or a bill follows from its payments and the credits used on it.
create or replace function app.settle(p_kind text, p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_paid numeric;
begin
  if p_kind = 'invoice' then
    select coalesce((select sum(amount) from public.ledgra_invoice_payments where invoice_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where invoice_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_invoices where id = p_id), 0) into v_paid;
    update public.ledgra_invoices set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= 0.005 then 'paid' when v_paid > 0.005 then 'partial' when status = 'viewed' then status else 'sent' end,
      paid_at = case when total - v_paid <= 0.005 then coalesce(paid_at, now()) end
    where id = p_id;
  else
    select coalesce((select sum(amount) from public.ledgra_bill_payments where bill_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where bill_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_bills where id = p_id), 0) into v_paid;
    update public.ledgra_bills set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= 0.005 then 'paid' when v_paid > 0.005 then 'partial' else 'awaiting_payment' end
    where id = p_id;
  end if;
end $$;

-- To void a document reverses its entry, and this one's is the opening entry of everything.
create function app.keep_opening_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.entry_of(new.company_id, 'opening_balance', new.company_id) is not null then
    raise exception 'This came with the opening balances. Give a credit for it instead.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger keep_opening before update of status on public.ledgra_invoices for each row
  when (new.status = 'void' and old.status <> 'void' and old.paid_before is not null) execute function app.keep_opening_document();
create trigger keep_opening before update of status on public.ledgra_bills for each row
  when (new.status = 'void' and old.status <> 'void' and old.paid_before is not null) execute function app.keep_opening_document();

-- ---------------------------------------------------------------- importing

-- Writes an invoice or a bill as another program had it. Its amounts stay as they were: that program may have
-- rounded them in another way. Gives the reason where it is passed over.
create function app.import_document(p_company_id uuid, p_kind text, p_document jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare
  k record;
  d record;
  v_base text;
  v_rate numeric;
  v_is_there boolean;
  v_row jsonb;
  v_id uuid;
begin
  select m.*, n.table_name, n.column_name into strict k
  from app.document_kinds m join app.numbered n on n.sequence_type = m.kind where m.kind = p_kind;
  select * into d from jsonb_to_record(p_document) d (import_key text, number text, contact_id uuid, status text, issue_date date,
    due_date date, currency text, subtotal numeric, tax_total numeric, total numeric, amount_paid numeric, notes text, lines jsonb);
  execute format('select exists (select from public.%1$I where company_id = $1 and (import_key = $2
      or %2$I = $3 and (%3$L = ''invoice'' or contact_id is not distinct from $4)))', k.table_name, k.column_name, p_kind)
  into v_is_there using p_company_id, d.import_key, d.number, d.contact_id;
  if v_is_there then return p_kind || ' already exists'; end if;

  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;
  if d.currency <> v_base then
    v_rate := app.exchange_rate(p_company_id, d.currency, d.issue_date);
    if v_rate is null and d.status not in ('draft', 'void') then
      raise exception 'no exchange rate for % on % is known. Add one under Multi-currency, then import the file again.',
        d.currency, d.issue_date using errcode = '23514';
    end if;
  end if;
  if d.subtotal + d.tax_total <> d.total or d.subtotal <> (select coalesce(sum((l ->> 'amount')::numeric), 0) from jsonb_array_elements(d.lines) l) then
    raise exception 'its lines don''t come to its total.' using errcode = '23514';
  end if;

  v_row := jsonb_build_object('company_id', p_company_id, 'import_key', d.import_key, 'contact_id', d.contact_id, 'status', d.status,
    'issue_date', d.issue_date, 'due_date', d.due_date, 'currency', d.currency, 'exchange_rate', v_rate, 'notes', d.notes,
    'subtotal', d.subtotal, 'tax_total', d.tax_total, 'total', d.total,
    k.column_name, coalesce(nullif(d.number, ''), app.next_number(p_company_id, p_kind, k.prefix)));
  if d.status <> 'draft' then
    v_row := v_row || jsonb_build_object('amount_paid', d.amount_paid, 'paid_before', d.amount_paid);
  end if;
  v_id := app.write_row(k.table_name, v_row);
  execute format('insert into public.%I (company_id, %I, position, description, quantity, unit_price, amount, tax_amount, account_id)
    select $1, $2, n - 1, l.description, l.quantity, l.unit_price, l.amount, l.tax_amount, l.account_id
    from jsonb_array_elements($3) with ordinality x (line, n)
    cross join lateral jsonb_to_record(x.line) l (description text, quantity numeric, unit_price numeric, amount numeric,
      tax_amount numeric, account_id uuid)', k.lines_table, k.parent_column) using p_company_id, v_id, d.lines;
  return null;
end $$;

-- Writes an entry that another program had posted, or all opening balances as one. Both only once.
create function app.import_entry(p_company_id uuid, p_kind text, p_entry jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_type constant text := case p_kind when 'opening' then 'opening_balance' else 'migration' end;
  v_step constant text := coalesce(p_entry ->> 'import_key', '');
begin
  if app.entry_of(p_company_id, v_type, p_company_id, v_step) is not null then
    return case p_kind when 'opening' then 'opening balances stand already' else 'entry already exists' end;
  end if;
  perform app.post_entry(p_company_id, jsonb_build_object('source_type', v_type, 'source_id', p_company_id, 'source_step', v_step)
    || p_entry - '{import_key,lines}'::text[], p_entry -> 'lines');
  return null;
end $$;

-- Writes a person, a firm, an account or an item that is not there yet.
create function app.import_record(p_company_id uuid, p_kind text, p_record jsonb) returns text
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
    insert into public.ledgra_items (company_id, name, sku, description, item_type, unit_price, cost_price)
    select p_company_id, trim(name), sku, description, item_type, unit_price, cost_price
    from jsonb_to_record(p_record) r (name text, sku text, description text, item_type text, unit_price numeric, cost_price numeric)
    where not exists (select from public.ledgra_items i where i.company_id = p_company_id and lower(i.name) = lower(trim(r.name)));
  end case;
  return case when found then null else 'already exists' end;
end $$;

-- Writes records of one kind (accounts, contacts, items, invoices, bills, journals, opening). Each is written
-- whole or not at all, and one that fails holds up none of the others. The answer has an object for each:
-- {} for what was written, else with "skipped" or "failed" and the reason.
create function public.ledgra_import_records(p_company_id uuid, p_kind text, p_records jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_right constant text := '{"accounts": "accounting.edit", "contacts": "sales.edit", "items": "sales.edit", "invoices": "sales.post",
    "bills": "purchases.post", "journals": "accounting.post", "opening": "accounting.post"}'::jsonb ->> p_kind;
  v_record jsonb;
  v_skipped text;
  v_outcomes jsonb[] := '{}';
begin
  if v_right is null then raise exception 'There is no import of "%".', p_kind using errcode = '22023'; end if;
  perform app.require_finance(p_company_id, v_right);
  if jsonb_array_length(p_records) > 1000 then
    raise exception 'At most 1,000 records are imported at a time.' using errcode = '22023';
  end if;
  perform app.lock_books(p_company_id);
  for v_record in select value from jsonb_array_elements(p_records) loop
    begin
      v_skipped := case
        when p_kind in ('invoices', 'bills') then app.import_document(p_company_id, rtrim(p_kind, 's'), v_record)
        when p_kind in ('journals', 'opening') then app.import_entry(p_company_id, p_kind, v_record)
        else app.import_record(p_company_id, p_kind, v_record) end;
      v_outcomes := v_outcomes || case when v_skipped is null then '{}'::jsonb else jsonb_build_object('skipped', v_skipped) end;
    exception when others then
      v_outcomes := v_outcomes || jsonb_build_object('failed', sqlerrm);
    end;
  end loop;
  return to_jsonb(v_outcomes);
end $$;
select app.offer('public.ledgra_import_records(uuid, text, jsonb)', 'authenticated');
