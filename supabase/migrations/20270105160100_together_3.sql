-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
    -- Goods of the order are its own, also where someone typed them in.
    update public.ledgra_bill_lines b set po_line_id = (
        select p.id from public.ledgra_purchase_order_lines p
        where p.po_id = h.purchase_order_id and coalesce(p.item_id = b.item_id, lower(trim(p.description)) = lower(trim(b.description)))
        order by p.position limit 1)
    from public.ledgra_bills h where h.id = v_id and b.bill_id = h.id and h.purchase_order_id is not null
      and b.po_line_id is null and b.goods_receipt_line_id is null;
  elsif p_kind = 'payment_run' and v_lines is not null then
    update public.ledgra_payment_run_lines l set vendor_id = b.contact_id from public.ledgra_bills b where b.id = l.bill_id and l.run_id = v_id;
    update public.ledgra_payment_runs set (total_amount, line_count) = (
      select coalesce(sum(amount), 0), count(*) from public.ledgra_payment_run_lines where run_id = v_id) where id = v_id;
  end if;
  return v_id;
end $$;
set check_function_bodies = on;
-- End of the functions.
