-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.recompute_commissions(p_company_id uuid, p_invoice_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_digits constant int := app.base_digits(p_company_id);
  v_upserts int;
  v_removed int;
begin
  with due as (
    select i.id, i.company_id, i.salesperson_id, p.id as plan_id, round(i.subtotal / coalesce(i.exchange_rate, 1), v_digits) as base, p.rate,
      date_trunc('month', i.paid_at at time zone 'utc')::date as month
    from public.ledgra_invoices i
    join public.ledgra_salespersons s on s.id = i.salesperson_id
    join public.ledgra_commission_plans p on p.id = s.commission_plan_id and p.is_active
    where i.company_id = p_company_id and i.status = 'paid' and (p_invoice_id is null or i.id = p_invoice_id)
  )
  insert into public.ledgra_commission_entries as e (company_id, salesperson_id, commission_plan_id, invoice_id, base_amount, commission_amount, period_start)
  select company_id, salesperson_id, plan_id, id, base, round(base * rate / 100, v_digits), coalesce(month, date_trunc('month', now())::date) from due
  on conflict (invoice_id, salesperson_id) do update set commission_plan_id = excluded.commission_plan_id, base_amount = excluded.base_amount,
    commission_amount = excluded.commission_amount, period_start = excluded.period_start
  where e.status = 'pending';
  get diagnostics v_upserts = row_count;
  -- What was earned under a plan stays owed when that ends.
  delete from public.ledgra_commission_entries e
  where company_id = p_company_id and status = 'pending' and (p_invoice_id is null or invoice_id = p_invoice_id) and not exists (
    select from public.ledgra_invoices i where i.id = e.invoice_id and i.status = 'paid' and i.salesperson_id = e.salesperson_id);
  get diagnostics v_removed = row_count;
  return jsonb_build_object('plans', (select count(*) from public.ledgra_commission_plans where company_id = p_company_id and is_active),
    'upserts', v_upserts, 'removed', v_removed);
end $$;
set check_function_bodies = on;
-- End of the functions.
