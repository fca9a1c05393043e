-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.juriva_hours(p_workspace_id uuid, p_from date, p_to date) returns jsonb
language sql stable set search_path = '' set work_mem = '64MB' as $$
  -- Summed up and rounded as invoices do it, line by line, so that both say the same to the cent. That also spares
  -- a year's hundreds of thousands of entries a price each, before the few thousand matters are joined.
  with lines as materialized (
    select project_id, rate, is_billable, case when invoice_id is not null then coalesce(invoice_line_id, invoice_id) end as billed_by,
      count(*) as n, sum(hours) as hours, max(date) as latest
    from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null group by 1, 2, 3, 4
  ), priced as materialized (
    select *, case when is_billable then round(hours * rate, (select app.booked_digits(base_currency) from public.ledgra_companies
      where id = (select app.juriva_books(p_workspace_id)))) else 0 end as worth from lines
  ), sums as materialized (
    select project_id, sum(n) as n, sum(hours) as hours, max(latest) as latest, coalesce(sum(hours) filter (where is_billable), 0) as billable,
      sum(worth) as value, coalesce(sum(worth) filter (where billed_by is null), 0) as unbilled from priced group by 1
  ), worked as materialized (
    select s.*, m.id as matter_id, m.title from sums s join public.juriva_matters m on m.project_id = s.project_id where m.workspace_id = p_workspace_id
  ), matters as materialized (
    select * from worked order by latest desc, title, matter_id limit 60
  ), newest as materialized (
    -- Read in the order of their index until there are enough; a join would look up every entry of the year first.
    select id, project_id from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null
      and coalesce(project_id in (select project_id from worked), false)
    order by date desc, id limit 200
  )
  select jsonb_build_object(
    'count', coalesce(sum(n), 0), 'minutes', coalesce(sum(hours), 0) * 60, 'billable_minutes', coalesce(sum(billable), 0) * 60,
    'value', coalesce(sum(value), 0), 'unbilled', coalesce(sum(unbilled), 0),
    'entries', (select coalesce(jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id), '[]')
      from newest join worked using (project_id) join public.ledgra_time_entries e using (id)),
    'matters', (select coalesce(jsonb_agg(jsonb_build_object('id', matter_id, 'title', title, 'count', n, 'minutes', hours * 60, 'value', value,
        'entries', (select jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id) from (
          select * from public.ledgra_time_entries t where t.project_id = matters.project_id and t.date between p_from and p_to
            and t.timer_started_at is null order by t.date desc, t.id limit 5) e)) order by latest desc, title, matter_id), '[]')
      from matters))
  from worked
$$;

select app.offer('public.juriva_hours(uuid,date,date)', 'authenticated');

create or replace function app.juriva_tell_of_invoice() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_is_payment constant boolean := tg_table_name = 'ledgra_invoice_payments';
  v_invoice constant uuid := to_jsonb(new) ->> case when v_is_payment then 'invoice_id' else 'id' end;
begin
  perform app.happened(m, case when v_is_payment then 'payment_received' else 'invoice_' || (to_jsonb(new) ->> 'status') end,
    p_details => jsonb_build_object('message', (select invoice_number from public.ledgra_invoices where id = v_invoice)))
  from public.juriva_matters m
  where project_id in (select project_id from public.ledgra_invoice_lines where invoice_id = v_invoice);
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger tell_matters after update of status on public.ledgra_invoices for each row
  when (old.status <> new.status and (new.status = 'void' or old.status = 'draft' and new.status = 'sent')) execute function app.juriva_tell_of_invoice();
create trigger tell_matters after insert on public.ledgra_invoice_payments for each row execute function app.juriva_tell_of_invoice();
