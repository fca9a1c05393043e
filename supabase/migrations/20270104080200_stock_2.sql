-- The line of an invoice that asks for these hours.
alter table public.ledgra_time_entries add column invoice_line_id uuid references public.ledgra_invoice_lines (id) on delete set null;
create index on public.ledgra_time_entries (invoice_line_id) where invoice_line_id is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_pay_sums(p_company_id uuid, p_country text, p_from date, p_to date) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(to_jsonb(s) order by s.employee_name, s.employee_id), '[]') from (
      select k.id as employee_id, (array_agg(l.employee_name order by r.payment_date desc))[1] as employee_name, count(*) as payslips,
        min(r.currency) as currency, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax, sum(l.state_tax) as state_tax,
        sum(l.social_security) as social_security, sum(l.medicare) as medicare, sum(l.pf_employee) as pf_employee,
        sum(l.pf_employer) as pf_employer, sum(l.esi_employee) as esi_employee, sum(l.esi_employer) as esi_employer,
        sum(l.professional_tax) as professional_tax, sum(l.gosi_employee) as gosi_employee, sum(l.gosi_employer) as gosi_employer,
        sum(l.other_deductions) as other_deductions, sum(l.benefits) as benefits, sum(l.net_pay) as net_pay
      from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
      -- Whom HR took over during the year has one form for all of it.
      left join app.people_of_hr(p_company_id) h on h.employee_id = l.employee_id
      cross join lateral (select coalesce(h.person, l.employee_id) as id) k
      where r.company_id = p_company_id and r.country = p_country and r.status = 'paid' and r.payment_date between p_from and p_to
      group by k.id
    ) s);
end $$;

select app.offer('public.ledgra_pay_sums(uuid,text,date,date)', 'authenticated');

create or replace function public.ledgra_bill_time(p_project_id uuid, p_entry_ids uuid[], p_by text default 'task', p_date date default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_project public.ledgra_projects;
  v_contact public.ledgra_contacts;
  v_date constant date := coalesce(p_date, (now() at time zone 'utc')::date);
  v_count int;
  v_usual jsonb;
  v_tax uuid;
  v_is_alone boolean;
  v_lines jsonb;
  v_invoice uuid;
begin
  select * into v_project from public.ledgra_projects where id = p_project_id;
  perform app.require_finance(v_project.company_id, 'sales.edit');
  if v_project.contact_id is null then
    raise exception 'Choose the project''s customer first.' using errcode = 'PT409', detail = 'contact_id';
  end if;
  perform app.lock_books(v_project.company_id);
  v_is_alone := v_project.company_id = any (app.companies_of_one());
  select * into v_contact from public.ledgra_contacts where id = v_project.contact_id;
  -- Terms and tax are those with which an invoice begins that is typed by hand.
  select coalesce(settings -> 'invoicing', '{}') into v_usual from public.ledgra_companies where id = v_project.company_id;
  select id into v_tax from public.ledgra_tax_rates
  where company_id = v_project.company_id and is_active and direction <> 'purchases'
    and (is_default or rate > 0 and rate = (v_usual ->> 'default_tax_rate')::numeric)
  order by rate > 0 and rate = coalesce((v_usual ->> 'default_tax_rate')::numeric, 0) desc, is_default desc limit 1;
  select count(*) into v_count from (
    select from public.ledgra_time_entries
    where id = any (p_entry_ids) and project_id = p_project_id and is_billable and invoice_id is null and timer_started_at is null
      and (approval_status = 'approved' or v_is_alone)
    for update) found;
  if v_count = 0 or v_count <> cardinality(p_entry_ids) then
    raise exception 'Some of these hours were billed or changed meanwhile. Look through them again.' using errcode = 'PT409';
  end if;
  select jsonb_agg(jsonb_build_object('description', v_project.name || coalesce(': ' || label, ''), 'quantity', hours, 'unit_price', rate,
    'project_id', p_project_id, 'tax_rate_id', v_tax) order by label, rate)
  into v_lines from (
    select case p_by when 'person' then app.person_label(e.user_id) else t.name end as label, e.rate, sum(e.hours) as hours
    from public.ledgra_time_entries e left join public.ledgra_project_tasks t on t.id = e.task_id
    where e.id = any (p_entry_ids) group by 1, 2) lines;
  v_invoice := app.save_document(v_project.company_id, 'invoice', jsonb_build_object('contact_id', v_project.contact_id,
    'issue_date', v_date, 'due_date', v_date + coalesce(v_contact.payment_terms, (v_usual ->> 'payment_terms_days')::int, 30)), v_lines);
  -- Each knows its line, so that it can be billed again when someone takes that off the draft.
  update public.ledgra_time_entries e set invoice_id = v_invoice, invoice_line_id = l.id
  from (
    select e.id, dense_rank() over (order by case p_by when 'person' then app.person_label(e.user_id) else t.name end, e.rate) - 1 as position
    from public.ledgra_time_entries e left join public.ledgra_project_tasks t on t.id = e.task_id where e.id = any (p_entry_ids)
  ) x join public.ledgra_invoice_lines l on l.invoice_id = v_invoice and l.position = x.position
  where e.id = x.id;
  return app.document_row('invoice', v_invoice);
end $$;

select app.offer('public.ledgra_bill_time(uuid,uuid[],text,date)', 'authenticated');

create or replace function app.free_hours_of_line() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_off constant numeric := case tg_op when 'UPDATE' then old.quantity - new.quantity end;
begin
  update public.ledgra_time_entries e set invoice_id = null, invoice_line_id = null
  from (
    select id, sum(hours) over (order by date desc, created_at desc, id) as freed from public.ledgra_time_entries where invoice_line_id = old.id
  ) x where x.id = e.id and (v_off is null or x.freed <= v_off) and app.has_finance_company(old.company_id);
  return case tg_op when 'DELETE' then old else new end;
end $$;

create or replace function app.move_stock(
  p_company_id uuid, p_kind text, p_entry jsonb, p_movements jsonb, p_allow_negative boolean default false, p_more jsonb default '[]'
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  m record;
  v_at public.ledgra_stock_locations;
  v_quantity numeric;
  v_cost numeric;
  v_value numeric;
  v_average numeric;
  v_parts jsonb[] := '{}';
  v_new uuid[] := '{}';
  v_items uuid[] := '{}';
  v_id uuid;
  v_entry uuid;
  v_moment constant timestamptz := coalesce((p_entry ->> 'date')::date + (now() at time zone 'utc')::time at time zone 'utc', now());
  v_digits int;
begin
  perform app.require_modest_lines(jsonb_array_length(p_movements));
  perform app.lock_books(p_company_id);
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = p_company_id;
  for m in
    select n, x.*, i.name, i.inventory_account_id, i.cogs_account_id, i.id as found, i.track_inventory
    from jsonb_array_elements(p_movements) with ordinality l (line, n)
    cross join lateral jsonb_to_record(l.line) x (item_id uuid, warehouse_id uuid, quantity_delta numeric, unit_cost numeric,
      override_unit_cost numeric, value_delta numeric, source_line_id uuid, description text, reference text, account_id uuid)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
    order by n
  loop
    if m.found is null then raise exception 'item_id is required' using errcode = '23514', detail = 'item_required'; end if;
    continue when not m.track_inventory;
    if m.warehouse_id is null then
      raise exception 'warehouse_id is required' using errcode = '23514', detail = 'warehouse_required';
    elsif m.quantity_delta is null then
      raise exception 'quantity_delta must be a finite number' using errcode = '23514', detail = 'not_a_number';
    end if;
    insert into public.ledgra_stock_locations (company_id, item_id, warehouse_id) values (p_company_id, m.item_id, m.warehouse_id)
    on conflict (company_id, item_id, warehouse_id) do nothing;
    select * into v_at from public.ledgra_stock_locations
    where company_id = p_company_id and item_id = m.item_id and warehouse_id = m.warehouse_id for update;

    v_quantity := round(m.quantity_delta, 6);
    if v_quantity = 0 then
      v_cost := 0;
      v_value := round(coalesce(m.value_delta, 0), v_digits);
      if v_value = 0 then
        raise exception 'Movement with zero quantity must carry a non-zero value_delta' using errcode = '23514', detail = 'zero_quantity_without_revaluation';
      elsif v_at.quantity_on_hand <= 0 then
        raise exception 'Cannot revalue a balance with zero on hand' using errcode = '23514', detail = 'revaluation_requires_positive_qty';
      elsif v_at.value + v_value < 0 then
        raise exception 'Revaluation would push inventory value below zero' using errcode = '23514', detail = 'revaluation_would_make_negative_value';
      end if;
      v_average := round((v_at.value + v_value) / v_at.quantity_on_hand, 6);
    elsif v_quantity > 0 then
      v_cost := round(m.unit_cost, 6);
      if v_cost is null then
        raise exception 'Inbound movements require a unit_cost' using errcode = '23514', detail = 'inbound_needs_cost';
      elsif v_cost < 0 then
        raise exception 'unit_cost must be ≥ 0' using errcode = '23514', detail = 'negative_unit_cost';
      end if;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity > 0 then
        round((v_at.quantity_on_hand * v_at.avg_cost + v_quantity * v_cost) / (v_at.quantity_on_hand + v_quantity), 6) else 0 end;
    else
      if -v_quantity > v_at.quantity_on_hand and not p_allow_negative then
        raise exception 'Insufficient stock: requested %, on hand %', trim_scale(-v_quantity),
            trim_scale(v_at.quantity_on_hand) || app.stock_elsewhere(m.item_id, m.warehouse_id)
          using errcode = 'PT409', detail = 'insufficient_stock', hint = m.name;
      end if;
      v_cost := case when m.override_unit_cost >= 0 then round(m.override_unit_cost, 6) else v_at.avg_cost end;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity <= 0 then 0
        -- What leaves at a cost of its own changes what the others are worth.
        when m.override_unit_cost >= 0 then round(greatest(v_at.value + v_value, 0) / (v_at.quantity_on_hand + v_quantity), 6)
        else v_at.avg_cost end;
    end if;

    update public.ledgra_stock_locations set quantity_on_hand = quantity_on_hand + v_quantity, avg_cost = v_average,
      value = value + v_value, updated_at = now()
    where id = v_at.id returning * into v_at;
    insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
      quantity_delta, unit_cost, value_delta, running_quantity, running_avg_cost, description, reference)
    values (p_company_id, m.item_id, m.warehouse_id, v_moment, p_kind, (p_entry ->> 'source_id')::uuid, m.source_line_id,
      v_quantity, v_cost, v_value, v_at.quantity_on_hand, v_average, m.description, coalesce(m.reference, p_entry ->> 'reference'))
    returning id into v_id;
    v_new := v_new || v_id;
    v_items := v_items || m.item_id;
    v_parts := v_parts || jsonb_build_object('step', p_kind, 'part', 'inventory', 'amount', v_value, 'account_id', m.inventory_account_id);
    v_parts := v_parts || jsonb_build_object('step', p_kind, 'part', 'counter', 'amount', v_value, 'account_id',
      coalesce(m.account_id, case when p_kind in ('sale', 'sale_return') then m.cogs_account_id end));

    -- An empty or overdrawn location is worth nothing, and no other less, whatever its movements were rounded to
    -- or issued at.
    if v_at.quantity_on_hand <= 0 and v_at.value <> 0 or v_at.value < 0 then
      update public.ledgra_stock_locations set value = 0 where id = v_at.id;
      insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
        quantity_delta, value_delta, running_quantity, running_avg_cost, description, reference)
      values (p_company_id, m.item_id, m.warehouse_id, v_moment, 'rest', (p_entry ->> 'source_id')::uuid, m.source_line_id,
        0, -v_at.value, v_at.quantity_on_hand, 0, 'Value left over', p_entry ->> 'reference')
      returning id into v_id;
      v_new := v_new || v_id;
      v_parts := v_parts || jsonb_build_object('step', 'rest', 'part', 'inventory', 'amount', -v_at.value, 'account_id', m.inventory_account_id);
      v_parts := v_parts || jsonb_build_object('step', 'rest', 'part', 'counter', 'amount', -v_at.value, 'account_id', m.cogs_account_id);
    end if;
  end loop;

  v_entry := app.post_parts(p_company_id, p_entry, p_more || to_jsonb(v_parts));
  update public.ledgra_stock_movements set journal_entry_id = v_entry where id = any (v_new);
  update public.ledgra_items i set quantity_on_hand = l.quantity,
    cost_price = case when l.quantity > 0 then greatest(l.value / l.quantity, 0) else i.cost_price end
  from (
    select item_id, sum(quantity_on_hand) as quantity, sum(value) as value from public.ledgra_stock_locations
    where item_id = any (v_items) group by item_id
  ) l where i.id = l.item_id;
  return v_entry;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger free_hours before delete or update of quantity on public.ledgra_invoice_lines for each row execute function app.free_hours_of_line();
