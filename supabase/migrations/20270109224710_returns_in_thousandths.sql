-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.returned_lines(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('item_id', l.item_id, 'description', coalesce(nullif(trim(l.description), ''), i.name, 'Returned goods'),
    'quantity', l.quantity, 'unit_price', l.unit_price, 'amount', round(l.amount, digits), 'tax_amount', round(l.tax_amount, digits),
    'tax_rate_id', s.tax_rate_id, 'account_id', s.account_id) order by l.position)
  from public.ledgra_sales_return_lines l
  join (select id, app.booked_digits(currency) as digits from public.ledgra_sales_returns) r on r.id = l.return_id
  left join public.ledgra_invoice_lines s on s.id = l.original_invoice_line_id
  left join public.ledgra_items i on i.id = l.item_id
  where l.return_id = p_id
$$;
set check_function_bodies = on;
-- End of the functions.
