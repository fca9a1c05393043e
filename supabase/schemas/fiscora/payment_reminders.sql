-- Today's may have run already; then the next one is tomorrow's.
create or replace function app.plan_payment_reminders(p_company_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('fiscora-payment-reminders', jsonb_build_object('company_id', company_id),
    greatest(now(), day + interval '7 hours'), company_id || ' ' || day::date)
  from public.ledgra_payment_reminder_settings, generate_series(current_date, current_date + 1, interval '1 day') day
  where company_id = p_company_id and enabled
$$;

create or replace function app.await_reminders() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.plan_payment_reminders(new.company_id);
  return null;
end $$;

create or replace function public.ledgra_may_remind(p_company_id uuid) returns void language sql stable security definer set search_path = '' as $$
  select app.require_finance(p_company_id, 'sales.edit')
$$;
select app.offer('public.ledgra_may_remind(uuid)', 'authenticated');

-- A reminder for the day itself goes out on it: neither before it nor late.
create or replace function public.ledgra_take_reminders(p_company_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'utc')::date;
  v_letters jsonb;
begin
  with reached as (
    select i.*, c.name, c.email, c.customer_language, (
      select max(step) from (
        select unnest(s.reminder_days_overdue) as step union all select -unnest(s.before_due_days)) steps
      where step <= v_today - i.due_date and ((step > 0) = (v_today >= i.due_date) or step = 0 and v_today = i.due_date)) as step
    from public.ledgra_payment_reminder_settings s
    join public.ledgra_invoices i on i.company_id = s.company_id
    join public.ledgra_contacts c on c.id = i.contact_id
    where s.company_id = p_company_id and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and c.email like '%_@_%'
  ), taken as (
    insert into public.ledgra_payment_reminders (company_id, invoice_id, step, sent_to)
    select company_id, id, step, email from reached r
    where step is not null and not exists (select from public.ledgra_payment_reminders p where p.invoice_id = r.id and p.step >= r.step)
    on conflict do nothing returning id, invoice_id, step
  )
  select coalesce(jsonb_agg(jsonb_build_object('contact_id', contact_id, 'email', email, 'name', name, 'language', customer_language, 'invoices', invoices)), '[]')
  into v_letters
  from (
    select r.contact_id, r.email, r.name, r.customer_language, jsonb_agg(jsonb_build_object('reminder_id', t.id, 'number', r.invoice_number,
      'due_date', r.due_date, 'currency', r.currency, 'amount_due', r.amount_due) order by r.due_date, r.invoice_number) as invoices
    from taken t join reached r on r.id = t.invoice_id group by 1, 2, 3, 4) letters;
  return v_letters;
end $$;
select app.offer('public.ledgra_take_reminders(uuid)', 'service_role');

-- What couldn't be sent, for the next run to take again.
create or replace function public.ledgra_give_back_reminders(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  delete from public.ledgra_payment_reminders where id = any (p_ids)
$$;
select app.offer('public.ledgra_give_back_reminders(uuid[])', 'service_role');
