create or replace function app.guard_recurring_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_modest_lines(jsonb_array_length(app.list(new.template_data -> 'lines')));
  -- What it sends is posted in its writer's name, also when nobody looks.
  if new.auto_send and auth.uid() is not null then
    perform app.require_finance(new.company_id, case new.source_type when 'bill' then 'purchases.post' else 'sales.post' end);
  end if;
  if tg_op = 'INSERT' or new.next_date <> old.next_date and new.made_count = old.made_count then
    new.anchor_day := extract(day from new.next_date);
  end if;
  return new;
end $$;

create or replace function app.await_recurring_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-recurring-document', jsonb_build_object('schedule_id', new.id, 'lane', new.company_id),
    new.next_date::timestamp at time zone 'utc');
  return null;
end $$;

-- Makes the next document of a schedule that is due, and moves the schedule on. An invoice that can't be
-- posted stays a draft, and the schedule says why. False where nothing was due.
create or replace function app.run_recurring_document(p_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_recurring_schedules;
  c public.ledgra_contacts;
  v_document uuid;
  v_next date;
  v_is_over boolean;
  v_error text;
begin
  perform app.lock_books(company_id) from public.ledgra_recurring_schedules where id = p_id;
  select * into v from public.ledgra_recurring_schedules
  where id = p_id and status = 'active' and next_date <= (now() at time zone 'utc')::date for update;
  if v.id is null then return false; end if;
  select * into c from public.ledgra_contacts where id = v.contact_id;
  v_document := app.save_document(v.company_id, v.source_type, jsonb_strip_nulls(jsonb_build_object(
      'contact_id', v.contact_id, 'issue_date', v.next_date, 'due_date', v.next_date + coalesce(c.payment_terms, case v.source_type
        when 'invoice' then (select app.setting('fiscora', settings, 'invoicing', 'payment_terms_days')::int from public.ledgra_companies where id = v.company_id)
        else 30 end),
      'currency', coalesce(v.template_data ->> 'currency', c.currency), 'notes', v.notes, 'terms', v.template_data -> 'terms',
      'created_by', v.created_by)),
    coalesce(v.template_data -> 'lines', '[]'));
  if v.auto_send then
    begin
      perform app.move_document(v.source_type, v_document, case v.source_type when 'bill' then 'awaiting_payment' else 'sent' end);
      set constraints all immediate;
      if v.source_type = 'invoice' and c.email is not null then
        perform public.schedule_work('fiscora-mail-invoice', jsonb_build_object('invoice_id', v_document), now(), v_document::text);
      end if;
    exception when check_violation or foreign_key_violation or sqlstate 'PT409' then
      v_error := 'The last one is a draft: ' || sqlerrm;
    end;
  end if;
  v_next := app.next_run_date(v.next_date, v.frequency, v.interval_count, v.anchor_day);
  v_is_over := coalesce(v_next > v.end_date, false) or coalesce(v.made_count + 1 >= v.end_after_count, false);
  update public.ledgra_recurring_schedules set made_count = made_count + 1, last_error = v_error,
    next_date = case when v_is_over then next_date else v_next end, status = case when v_is_over then 'ended' else 'active' end
  where id = p_id;
  return true;
end $$;

-- Makes everything that is due in the companies whose sales the caller may post, and counts the schedules.
create or replace function public.ledgra_run_recurring() returns integer language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_count int := 0;
begin
  for v_id in
    select id from public.ledgra_recurring_schedules
    where status = 'active' and next_date <= (now() at time zone 'utc')::date and source_type = 'invoice'
      and company_id = any (app.my_finance_companies('sales.post')) order by next_date, id limit 200
  loop
    perform public.ledgra_run_due_document(v_id);
    v_count := v_count + 1;
  end loop;
  return v_count;
end $$;
select app.offer('public.ledgra_run_recurring()', 'authenticated');

-- Everything since its first day is made at once, and a year typed wrongly is thousands of invoices.
create or replace function app.begin_recently() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'Choose a next date within the last year: what was due since then is made at once.' using errcode = '23514';
end $$;

-- Runs a schedule when its day has come. What the books refuse is written beside it and tried again the next day,
-- so that nothing one of them holds keeps the others from running.
create or replace function public.ledgra_run_due_document(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.run_recurring_document(p_id);
  set constraints all immediate;
exception when data_exception or integrity_constraint_violation or sqlstate 'PT409' then
  update public.ledgra_recurring_schedules set last_error = sqlerrm where id = p_id;
  perform public.schedule_work('fiscora-recurring-document', jsonb_build_object('schedule_id', p_id, 'lane', company_id),
    now() + interval '1 day', p_id || ' ' || current_date + 1)
  from public.ledgra_recurring_schedules where id = p_id;
end $$;
select app.offer('public.ledgra_run_due_document(uuid)', 'service_role');
