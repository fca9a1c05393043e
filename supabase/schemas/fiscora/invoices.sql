create or replace function app.post_invoice(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_invoices;
begin
  select * into strict v from public.ledgra_invoices where id = p_id;
  return app.post_parts(v.company_id, jsonb_build_object('entry_number', 'INV-JE-' || v.invoice_number, 'date', v.issue_date,
      'description', 'Revenue for invoice ' || v.invoice_number, 'reference', v.invoice_number, 'source_type', 'invoice', 'source_id', v.id,
      'currency', v.currency, 'exchange_rate', v.exchange_rate, 'contact_id', v.contact_id, 'created_by', v.created_by),
    app.part('invoice', 'receivable', v.total, jsonb_build_object('description', 'Invoice ' || v.invoice_number))
      || app.sales_parts('invoice', 'Invoice ' || v.invoice_number,
        (select jsonb_agg(l order by position) from public.ledgra_invoice_lines l where invoice_id = p_id), v.subtotal, v.tax_total));
end $$;

-- Whether an invoice may be mailed by the caller, and posted with it: refuses with the reason. What it tries
-- is undone again, so that nothing is posted for a letter that then can't be sent.
create or replace function public.ledgra_try_sending(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_invoices;
begin
  select * into v from public.ledgra_invoices where id = p_id;
  perform app.require_finance(v.company_id, 'sales.edit');
  if v.status in ('void', 'cancelled') then
    raise exception 'This invoice is %.', replace(v.status, 'void', 'voided') using errcode = 'PT409';
  elsif v.status = 'draft' then
    perform app.require_step(v.company_id, 'invoice', 'sent');
    begin
      perform app.move_document('invoice', p_id, 'sent');
      set constraints all immediate;
      raise exception 'It can be posted.' using errcode = 'PT299';
    exception when sqlstate 'PT299' then null;
    end;
  end if;
end $$;
select app.offer('public.ledgra_try_sending(uuid)', 'authenticated');

-- The latest papers of a contact, whatever their kind, as far as the caller may read them.
create or replace function public.ledgra_contact_papers(p_contact_id uuid)
returns table (kind text, id uuid, number text, status text, date date, due date, currency text, total numeric, open numeric)
language sql stable set search_path = '' as $$
  select * from (
    select 'invoice', id, invoice_number, status, issue_date, due_date, currency, total, amount_due from public.ledgra_invoices where contact_id = p_contact_id
    union all
    select 'estimate', id, estimate_number, status, issue_date, expiry_date, currency, total, 0 from public.ledgra_estimates where contact_id = p_contact_id
    union all
    select 'sales_order', id, order_number, status, issue_date, null, currency, total, 0 from public.ledgra_sales_orders where contact_id = p_contact_id
    union all
    select 'credit_note', id, credit_number, status, issue_date, null, currency, total, -amount_remaining from public.ledgra_credit_notes where contact_id = p_contact_id
    union all
    select 'retainer', id, retainer_number, status, issue_date, null, currency, amount, -amount_remaining from public.ledgra_retainers where contact_id = p_contact_id
    union all
    select 'bill', id, bill_number, status, issue_date, due_date, currency, total, amount_due from public.ledgra_bills where contact_id = p_contact_id
    union all
    select 'purchase_order', id, po_number, status, order_date, expected_date, currency, total, 0 from public.ledgra_purchase_orders where contact_id = p_contact_id
  ) papers (kind, id, number, status, date, due, currency, total, open)
  order by date desc, number desc limit 200
$$;
select app.offer('public.ledgra_contact_papers(uuid)', 'authenticated');

-- What each customer's invoices still come to in the company's currency, drafts included: what their credit is held against.
create or replace function public.ledgra_customers_owe(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    select coalesce(jsonb_object_agg(contact_id, owed), '{}') from (
      select contact_id, sum(app.booked_part(company_id, coalesce(exchange_rate, 1), amount_paid, amount_due)) as owed
      from public.ledgra_invoices where company_id = p_company_id and amount_due > 0 and contact_id is not null group by 1) o);
end $$;
select app.offer('public.ledgra_customers_owe(uuid)', 'authenticated');

create or replace function app.follow_commission() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.recompute_commissions(new.company_id, new.id);
  return null;
end $$;

create or replace function app.tell_of_payment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'payment.received', jsonb_build_object('id', new.id, 'invoice_id', i.id, 'amount', new.amount,
    'currency', i.currency, 'text', format('%s came in for invoice %s.', app.money_text(new.company_id, new.amount, i.currency), i.invoice_number)))
  from public.ledgra_invoices i where i.id = new.invoice_id;
  return null;
end $$;

create or replace function app.free_billed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_delivery_notes set invoice_id = null where invoice_id = old.id;
  update public.ledgra_packages set invoice_id = null where invoice_id = old.id;
  update public.ledgra_estimates set converted_invoice_id = null, status = case status when 'converted' then 'accepted' else status end
  where converted_invoice_id = old.id;
  update public.ledgra_sales_orders o set converted_invoice_id = null, status = case when o.status <> 'closed' then o.status else (
    select case when bool_and(shipped_quantity >= quantity) then 'shipped' when bool_or(shipped_quantity > 0) then 'partially_shipped' else 'confirmed' end
    from public.ledgra_sales_order_lines where order_id = o.id) end
  where converted_invoice_id = old.id;
  return null;
end $$;

-- Chooses a design for one invoice, or with null the company's own. Each design has one row, made when it is
-- first chosen.
create or replace function public.ledgra_choose_invoice_design(p_invoice_id uuid, p_design text default null, p_name text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := (select company_id from public.ledgra_invoices where id = p_invoice_id);
  v_template uuid;
begin
  perform app.require_finance(v_company, 'sales.edit');
  if p_design is not null then
    perform app.lock_books(v_company);
    select id into v_template from public.ledgra_invoice_templates
    where company_id = v_company and template_data ->> 'templateId' = p_design order by created_at, id limit 1;
    if v_template is null then
      insert into public.ledgra_invoice_templates (company_id, name, template_data)
      values (v_company, coalesce(p_name, p_design), jsonb_build_object('templateId', p_design)) returning id into v_template;
    end if;
  end if;
  update public.ledgra_invoices set template_id = v_template where id = p_invoice_id;
end $$;
select app.offer('public.ledgra_choose_invoice_design(uuid,text,text)', 'authenticated');

-- How a company and its contact are called on a paper, and where they are.
create or replace function app.parties_of(p_company_id uuid, p_contact_id uuid, out company jsonb, out contact jsonb)
language sql stable security definer set search_path = '' as $$
  select (
    select jsonb_build_object('name', name, 'legal_name', legal_name, 'tax_id', tax_id, 'tax_registration_number', tax_registration_number,
      'trn', trn, 'address', address, 'return_address', settings #> '{document_templates,shared,return_address}')
    from public.ledgra_companies where id = p_company_id
  ), (
    select jsonb_build_object('name', name, 'display_name', display_name, 'email', email, 'tax_id', tax_id,
      'billing_address', billing_address, 'shipping_address', shipping_address)
    from public.ledgra_contacts where id = p_contact_id)
$$;

-- A paper that left the house says who wrote it and to whom as it did then, whatever they are called since.
create or replace function app.keep_parties() returns trigger language plpgsql security definer set search_path = '' as $$
declare d constant jsonb := to_jsonb(new);
begin
  insert into public.ledgra_paper_parties (id, company_id, company, contact)
  select new.id, new.company_id, p.company, p.contact
  from app.parties_of(new.company_id, coalesce((d ->> 'contact_id')::uuid,
    (select contact_id from public.ledgra_purchase_orders where id = (d ->> 'po_id')::uuid),
    (select contact_id from public.ledgra_invoices where id = (d ->> 'invoice_id')::uuid))) p
  on conflict (id) do update set company = excluded.company, contact = excluded.contact;
  return null;
end $$;

-- Everything that a document says on paper. src/lib/trade/papers/buildTradePaper.ts writes it out. A "receipt"
-- is the paper of a customer's payment.
create or replace function public.ledgra_paper(p_kind text, p_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb;
  v_lines jsonb;
  v_invoice public.ledgra_invoices;
  v_parties public.ledgra_paper_parties;
  v_company uuid;
begin
  if p_kind = 'receipt' then
    select to_jsonb(p) || jsonb_build_object('currency', i.currency, 'contact_id', i.contact_id, 'receipt_number', 'RCT-' || upper(left(p.id::text, 8)))
    into v_document
    from public.ledgra_invoice_payments p join public.ledgra_invoices i on i.id = p.invoice_id where p.id = p_id;
    k.area := 'sales';
  else
    select * into k from app.document_kinds where kind = p_kind;
    if k.kind is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
    v_document := app.document_row(p_kind, p_id);
  end if;
  v_company := v_document ->> 'company_id';
  -- The backend itself writes papers for people outside.
  if auth.uid() is not null then perform app.require_finance(v_company, k.area || '.view'); end if;
  if v_document is null then return null; end if;
  if k.lines_table is not null then
    execute format('select jsonb_agg(l order by position) from public.%I l where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  end if;
  if p_kind = 'goods_receipt' then
    select v_document || jsonb_build_object('contact_id', o.contact_id, 'currency', o.currency, 'po_number', o.po_number, 'warehouse_name', w.name)
    into v_document
    from public.ledgra_purchase_orders o left join public.ledgra_warehouses w on w.id = (v_document ->> 'warehouse_id')::uuid
    where o.id = (v_document ->> 'po_id')::uuid;
    -- Without a cost of their own, goods came at the order's price.
    select jsonb_agg(to_jsonb(l) || jsonb_build_object('unit_cost', coalesce(l.unit_cost, p.amount / p.quantity),
      'description', coalesce(nullif(trim(l.description), ''), p.description, i.name)) order by l.position) into v_lines
    from public.ledgra_goods_receipt_lines l left join public.ledgra_purchase_order_lines p on p.id = l.po_line_id
    left join public.ledgra_items i on i.id = l.item_id where l.grn_id = p_id;
  end if;
  -- What an import noted on an older document is for the house.
  if v_document ->> 'paid_before' is not null then v_document := v_document - 'notes'; end if;
  select * into v_invoice from public.ledgra_invoices where id = (v_document ->> 'invoice_id')::uuid;
  if v_document ->> 'status' is distinct from 'draft' then
    select * into v_parties from public.ledgra_paper_parties where id = p_id;
  end if;
  return jsonb_build_object(
    'document', v_document,
    'lines', coalesce(v_lines, '[]'),
    'company', (select to_jsonb(c) || coalesce(v_parties.company, '{}') from public.ledgra_companies c where id = v_company),
    'contact', (select to_jsonb(c) || coalesce(v_parties.contact, '{}') from public.ledgra_contacts c where id = (v_document ->> 'contact_id')::uuid),
    'template', (select template_data from public.ledgra_invoice_templates where id = (v_document ->> 'template_id')::uuid),
    'order_number', (select order_number from public.ledgra_sales_orders where id = (v_document ->> 'sales_order_id')::uuid),
    'invoice', case when v_invoice.id is not null then jsonb_build_object('invoice_number', v_invoice.invoice_number,
      'total', v_invoice.total, 'amount_due', v_invoice.amount_due) end,
    'account_name', (select name from public.ledgra_accounts where id = (v_document ->> 'account_id')::uuid));
end $$;
select app.offer('public.ledgra_paper(text,uuid)', 'authenticated');

-- How much is open between a contact and the company, over all their papers that the caller may read.
create or replace function public.ledgra_contact_figures(p_contact_id uuid)
returns table (open_invoices integer, late_invoices integer, open_bills integer, late_bills integer, credits integer)
language sql stable set search_path = '' as $$
  select i.open, i.late, b.open, b.late, c.count + r.count + v.count
  from (select count(*)::int as open, count(*) filter (where due_date < (now() at time zone 'utc')::date)::int as late
      from public.ledgra_invoices where contact_id = p_contact_id and amount_due > 0 and status in ('sent', 'viewed', 'partial')) i,
    (select count(*)::int as open, count(*) filter (where due_date < (now() at time zone 'utc')::date)::int as late
      from public.ledgra_bills where contact_id = p_contact_id and amount_due > 0 and status in ('awaiting_payment', 'partial')) b,
    (select count(*)::int from public.ledgra_credit_notes where contact_id = p_contact_id and status = 'open' and amount_remaining > 0.01) c,
    (select count(*)::int from public.ledgra_retainers where contact_id = p_contact_id and status = 'open' and amount_remaining > 0.01) r,
    (select count(*)::int from public.ledgra_vendor_credits where contact_id = p_contact_id and status = 'open' and amount_remaining > 0.01) v
$$;
select app.offer('public.ledgra_contact_figures(uuid)', 'authenticated');

-- The hours of an invoice that is thrown away or void can be billed anew. A cancelled one may become a draft
-- again, so it keeps them.
create or replace function app.free_billed_time() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_time_entries set invoice_id = null where invoice_id = old.id;
  return case tg_op when 'DELETE' then old else new end;
end $$;

-- What lines sold come to: their revenue, by account, and their tax. Without lines, the document's totals.
create or replace function app.sales_parts(p_step text, p_name text, p_lines jsonb, p_subtotal numeric, p_tax numeric) returns jsonb
language sql stable security definer set search_path = '' as $$
  with lines as (
    select n, l.*, i.income_account_id, r.output_account_id
    from jsonb_array_elements(coalesce(p_lines, '[]')) with ordinality x (line, n)
    cross join lateral jsonb_populate_record(null::app.document_line, x.line) l
    left join public.ledgra_items i on i.id = l.item_id
    left join public.ledgra_tax_rates r on r.id = l.tax_rate_id
  ), parts as (
    select 1 as sort, n, 'revenue' as part, amount, coalesce(account_id, income_account_id) as account_id, project_id,
      null::uuid as tax_rate_id, p_name as description from lines
    union all
    select 2, n, 'tax', tax_amount, output_account_id, null, tax_rate_id, 'Sales tax — ' || p_name from lines
    union all
    select 1, 0, 'revenue', p_subtotal, null, null, null, p_name where not exists (select from lines)
    union all
    select 2, 0, 'tax', p_tax, null, null, null, 'Sales tax — ' || p_name where not exists (select from lines)
  )
  select jsonb_agg(to_jsonb(parts) || jsonb_build_object('step', p_step) order by sort, n) from parts
$$;
