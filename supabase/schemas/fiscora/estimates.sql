-- A customer's answer to an estimate that waits for one. False where it no longer does.
create or replace function public.ledgra_answer_estimate(p_link_id uuid, p_id uuid, p_answer text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_portal_links;
  v public.ledgra_estimates;
begin
  select * into strict l from public.ledgra_portal_links where id = p_link_id and portal_type = 'client';
  if p_answer not in ('accepted', 'declined') then raise exception 'An estimate is accepted or declined.' using errcode = '22023'; end if;
  perform app.lock_books(l.company_id);
  select * into v from public.ledgra_estimates where id = p_id and contact_id = l.contact_id for update;
  if v.status is distinct from 'sent' or v.expiry_date < (now() at time zone 'utc')::date then return false; end if;
  perform app.move_document('estimate', p_id, p_answer);
  perform app.log_portal(l.company_id, 'estimate_' || p_answer, l.portal_type, l.identity_id, jsonb_build_object('number', v.estimate_number));
  perform public.schedule_work('fiscora-portal-answer', jsonb_build_object('to', address, 'company_id', l.company_id,
    'number', v.estimate_number, 'answer', p_answer, 'name', (select name from public.ledgra_contacts where id = l.contact_id)))
  from public.ledgra_portal_settings s cross join unnest(s.notify_team_emails) address
  where s.company_id = l.company_id and s.notify_on_estimate_response;
  return true;
end $$;
select app.offer('public.ledgra_answer_estimate(uuid,uuid,text)', 'service_role');

create or replace function app.keep_billed() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This was invoiced. Void the invoice, and it opens again.' using errcode = 'PT409', detail = 'status';
end $$;

-- An order that comes to nothing leaves its estimate to be taken up again.
create or replace function app.free_estimate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.status <> 'cancelled' then
    update public.ledgra_estimates set converted_sales_order_id = new.id
    where id = new.source_estimate_id and converted_sales_order_id is null and converted_invoice_id is null;
    if not found then
      raise exception 'Its estimate has become another paper meanwhile.' using errcode = 'PT409', detail = 'status';
    end if;
  else
    update public.ledgra_estimates set converted_sales_order_id = null where converted_sales_order_id = old.id;
  end if;
  return null;
end $$;
