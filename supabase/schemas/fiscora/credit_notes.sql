-- What is left of a credit follows from its uses.
create or replace function app.settle_credit(p_kind text, p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_used record;
  d jsonb := app.take_document(p_kind, p_id);
  v_total constant numeric := coalesce(d ->> 'amount', d ->> 'total');
begin
  execute format('select coalesce(sum(amount) filter (where bank_account_id is null), 0) as applied,
    coalesce(sum(amount) filter (where bank_account_id is not null), 0) as refunded from public.ledgra_credit_uses where %I = $1', p_kind || '_id')
  into v_used using p_id;
  d := jsonb_build_object('id', p_id, 'amount_applied', v_used.applied + case p_kind when 'vendor_credit' then v_used.refunded else 0 end,
    'status', case when v_total - v_used.applied - v_used.refunded <= app.smallest_amount(d ->> 'currency') / 2 then 'closed' else 'open' end);
  if p_kind <> 'vendor_credit' then d := d || jsonb_build_object('amount_refunded', v_used.refunded); end if;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), d);
end $$;

create or replace function app.post_credit_note(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_credit_notes;
begin
  select * into strict v from public.ledgra_credit_notes where id = p_id;
  return app.post_parts(v.company_id, jsonb_build_object('date', v.issue_date, 'description', 'Credit note ' || v.credit_number,
      'reference', v.credit_number, 'source_type', 'credit_note', 'source_id', v.id, 'currency', v.currency,
      'exchange_rate', v.exchange_rate, 'contact_id', v.contact_id),
    app.sales_parts('credit_note', 'Credit note ' || v.credit_number,
        (select jsonb_agg(l order by position) from public.ledgra_credit_note_lines l where credit_note_id = p_id), v.subtotal, v.tax_total)
      || app.part('credit_note', 'credit', v.total));
end $$;

create or replace function public.ledgra_take_back_credit(p_use_id uuid, p_reason text default null, p_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_credit_uses;
  v_kind text;
  v_credit uuid;
  v_target text;
  v_document uuid;
  c jsonb;
  d jsonb;
  v_used numeric;
begin
  select * into v from public.ledgra_credit_uses where id = p_use_id;
  perform app.require_finance(v.company_id, case when v.vendor_credit_id is null then 'sales.post' else 'purchases.post' end);
  v_kind := case when v.vendor_credit_id is not null then 'vendor_credit' when v.retainer_id is not null then 'retainer' else 'credit_note' end;
  v_credit := coalesce(v.vendor_credit_id, v.retainer_id, v.credit_note_id);
  v_target := case when v.invoice_id is not null then 'invoice' when v.bill_id is not null then 'bill' end;
  v_document := coalesce(v.invoice_id, v.bill_id);
  c := app.take_document(v_kind, v_credit);
  if v_target is not null then d := app.take_document(v_target, v_document); end if;
  if v.journal_entry_id is not null then
    perform app.remember_settled(app.take_entry_back(v.journal_entry_id, p_reason, p_date), v_kind, to_jsonb(v));
  end if;
  delete from public.ledgra_credit_uses where id = p_use_id;
  perform app.settle_credit(v_kind, v_credit);
  v_used := (c ->> 'amount_applied')::numeric + coalesce((c ->> 'amount_refunded')::numeric, 0);
  perform app.even_out(c, app.control_account(v_kind, c), v.journal_entry_id, v_used, v_used - v.amount);
  if v_target is not null then
    perform app.settle(v_target, v_document);
    perform app.even_out(d, app.control_account(v_target, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
      (app.document_row(v_target, v_document) ->> 'amount_paid')::numeric);
  end if;
end $$;
select app.offer('public.ledgra_take_back_credit(uuid,text,date)', 'authenticated');

-- The credit note that a refund drafted is thrown away: nothing is refunded yet.
create or replace function app.free_return() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_sales_returns set status = 'received', refund_credit_note_id = null where refund_credit_note_id = old.id;
  return null;
end $$;

-- What was credited for an invoice would stay payable once nothing is owed for it.
create or replace function app.refuse_credited(p_invoice_id uuid) returns void language plpgsql stable security definer set search_path = '' as $$
declare v_reason text;
begin
  select reason into v_reason from (
    select 1 as n, format('Take back the refund of return %s first.', rma_number) as reason
    from public.ledgra_sales_returns where original_invoice_id = p_invoice_id and status = 'refunded'
    union all
    select 2, format(case status when 'draft' then 'Delete credit note %s first.' else 'Void credit note %s first.' end, credit_number)
    from public.ledgra_credit_notes where invoice_id = p_invoice_id and status <> 'void'
  ) x order by n limit 1;
  if v_reason is not null then raise exception '%', v_reason using errcode = 'PT409'; end if;
end $$;
