-- Buying: who has to agree before a document is binding, and what keeps orders, bills and payment runs in step.

-- ---------------------------------------------------------------- approvals

-- Whoever could change the rules could buy past them.
create policy admins_add on public.ledgra_approval_rules as restrictive for insert to authenticated
  with check (company_id = any ((select app.my_finance_companies('admin'))::uuid[]));
create policy admins_change on public.ledgra_approval_rules as restrictive for update to authenticated
  using (company_id = any ((select app.my_finance_companies('admin'))::uuid[]));
create policy admins_remove on public.ledgra_approval_rules as restrictive for delete to authenticated
  using (company_id = any ((select app.my_finance_companies('admin'))::uuid[]));
select app.audit_finance('public.ledgra_approval_rules', 'approval_rule');

-- An approval ends when its document is changed afterwards.
drop trigger guard_status on public.ledgra_approval_requests;
select app.allow_steps('public.ledgra_approval_requests', '{"pending": ["approved", "rejected", "cancelled"],
  "approved": ["cancelled"], "rejected": [], "cancelled": []}');
create index on public.ledgra_approval_requests (document_id, created_at desc);

-- The rule an amount falls under: the highest threshold, then the narrowest range. src/lib/trade/approvals.ts
-- follows it on screen.
create function app.approval_rule(p_company_id uuid, p_type text, p_amount numeric) returns public.ledgra_approval_rules
language sql stable security definer set search_path = '' as $$
  select * from public.ledgra_approval_rules
  where company_id = p_company_id and is_active and document_type = p_type and cardinality(approver_ids) > 0
    and p_amount >= min_amount and (max_amount is null or p_amount <= max_amount)
  order by min_amount desc, max_amount - min_amount nulls last, id limit 1
$$;

-- Why a document can't be posted yet, or null. An administrator passes, and the log says so. For every kind
-- of document that rules know: app.approval_refusal(company, 'expense', id, amount in the company's currency).
create function app.approval_refusal(p_company_id uuid, p_type text, p_id uuid, p_amount numeric) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_status text;
begin
  if (app.approval_rule(p_company_id, p_type, p_amount)).id is null then return null; end if;
  select status into v_status from public.ledgra_approval_requests where document_id = p_id order by created_at desc limit 1;
  if v_status = 'approved' then return null; end if;
  if p_company_id = any (app.my_finance_companies('admin')) then
    perform app.log_finance(p_company_id, p_type, p_id::text, 'posted without approval',
      jsonb_build_object('approval', coalesce(v_status, 'not asked for')));
    return null;
  end if;
  return case v_status
    when 'pending' then 'Awaiting approver decision.'
    when 'rejected' then 'Approval was rejected. Edit and resubmit to try again.'
    when 'cancelled' then 'Approval was cancelled. Resubmit to continue.'
    else format('Submit this %s for approval first.', replace(p_type, '_', ' ')) end;
end $$;

-- What a document comes to in the company's currency, in which the rules are written.
create function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(p_total / coalesce(p_rate, case when p_currency <> base_currency then app.exchange_rate(id, p_currency, current_date) end, 1), 2)
  from public.ledgra_companies where id = p_company_id
$$;

create function app.require_approval() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_refusal constant text := app.approval_refusal(new.company_id, tg_argv[0], new.id,
    app.approval_amount(new.company_id, new.currency, new.exchange_rate, new.total));
begin
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409', detail = 'approval'; end if;
  return new;
end $$;
create trigger require_approval before update of status on public.ledgra_bills for each row
  when (old.status = 'draft' and new.status not in ('draft', 'void')) execute function app.require_approval('bill');
create trigger require_approval before update of status on public.ledgra_purchase_orders for each row
  when (old.status = 'draft' and new.status not in ('draft', 'cancelled')) execute function app.require_approval('purchase_order');

-- What was agreed to is this supplier and this amount.
create function app.end_approval() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = coalesce(completed_at, now())
  where document_id = old.id and status in ('pending', 'approved');
  return null;
end $$;
create trigger end_approval after update on public.ledgra_bills for each row
  when (old.status = 'draft' and (old.total, old.currency, old.exchange_rate, old.contact_id)
    is distinct from (new.total, new.currency, new.exchange_rate, new.contact_id)) execute function app.end_approval();
create trigger end_approval after update on public.ledgra_purchase_orders for each row
  when (old.status = 'draft' and (old.total, old.currency, old.exchange_rate, old.contact_id)
    is distinct from (new.total, new.currency, new.exchange_rate, new.contact_id)) execute function app.end_approval();
create trigger end_approval_too after delete on public.ledgra_bills for each row execute function app.end_approval();
create trigger end_approval_too after delete on public.ledgra_purchase_orders for each row execute function app.end_approval();

create function app.show_approval() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_purchase_orders set approval_status = new.status where id = new.document_id;
  return null;
end $$;
create trigger show_approval after insert or update of status on public.ledgra_approval_requests for each row
  when (new.document_type = 'purchase_order') execute function app.show_approval();

-- Puts a draft up for approval. Nobody approves what they put up themselves.
create function public.ledgra_ask_for_approval(p_kind text, p_id uuid) returns setof public.ledgra_approval_requests
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb;
  v_company uuid;
  v_amount numeric;
  v_rule public.ledgra_approval_rules;
  v_approvers uuid[];
  v_request uuid;
begin
  if p_kind not in ('bill', 'purchase_order') then
    raise exception 'There are no approvals for "%".', p_kind using errcode = '22023';
  end if;
  v_company := (app.document_row(p_kind, p_id) ->> 'company_id')::uuid;
  perform app.require_finance(v_company, 'purchases.edit');
  d := app.take_document(p_kind, p_id);
  if d ->> 'status' <> 'draft' then
    raise exception 'Only drafts are put up for approval.' using errcode = 'PT409';
  end if;
  v_amount := app.approval_amount(v_company, d ->> 'currency', (d ->> 'exchange_rate')::numeric, (d ->> 'total')::numeric);
  v_rule := app.approval_rule(v_company, p_kind, v_amount);
  v_approvers := array_remove(v_rule.approver_ids, auth.uid());
  if v_rule.id is null then
    raise exception 'No approval required.' using errcode = 'PT409';
  elsif v_approvers = '{}' then
    raise exception 'You are the only approver of “%”, so someone else has to put this up.', v_rule.name using errcode = 'PT409';
  end if;
  select id into v_request from public.ledgra_approval_requests where document_id = p_id and status in ('pending', 'approved');
  if v_request is null then
    insert into public.ledgra_approval_requests (company_id, rule_id, document_type, document_id, amount, approver_ids, mode)
    values (v_company, v_rule.id, p_kind, p_id, v_amount, v_approvers, v_rule.mode) returning id into v_request;
  end if;
  return query select * from public.ledgra_approval_requests where id = v_request;
end $$;
select app.offer('public.ledgra_ask_for_approval(text, uuid)', 'authenticated');

-- Records what an approver decides. Decisions wait for each other, so that none is lost.
create function public.ledgra_decide_approval(p_request_id uuid, p_decision text, p_comment text default null)
returns setof public.ledgra_approval_requests language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_approval_requests;
  v_status text := 'pending';
begin
  select * into r from public.ledgra_approval_requests where id = p_request_id for update;
  if r.id is null then raise exception 'Request not found' using errcode = 'PT404'; end if;
  perform app.require_finance(r.company_id, 'purchases.view');
  if p_decision not in ('approved', 'rejected') then
    raise exception 'A request is approved or rejected.' using errcode = '22023';
  elsif r.status <> 'pending' or r.created_by = auth.uid() or not coalesce(case r.mode
    when 'sequential' then r.approver_ids[r.current_level + 1] = auth.uid()
    else auth.uid() = any (r.approver_ids) and not exists (
      select from jsonb_array_elements(r.decisions) d where (d ->> 'user_id')::uuid = auth.uid()) end, false)
  then
    raise exception 'You are not authorized to decide on this request right now.' using errcode = '42501';
  end if;
  r.decisions := r.decisions || jsonb_build_object('user_id', auth.uid(), 'decision', p_decision,
    'comment', nullif(trim(p_comment), ''), 'at', now(), 'level', r.current_level);
  if p_decision = 'rejected' then
    v_status := 'rejected';
  elsif r.mode = 'sequential' then
    r.current_level := r.current_level + 1;
    if r.current_level >= cardinality(r.approver_ids) then v_status := 'approved'; end if;
  elsif jsonb_array_length(r.decisions) >= (select count(distinct id) from unnest(r.approver_ids) id) then
    v_status := 'approved';
  end if;
  update public.ledgra_approval_requests set decisions = r.decisions, current_level = r.current_level, status = v_status,
    completed_at = case when v_status <> 'pending' then now() end where id = r.id;
  perform app.log_finance(r.company_id, r.document_type, r.document_id::text, p_decision, jsonb_build_object('comment', nullif(trim(p_comment), '')));
  return query select * from public.ledgra_approval_requests where id = r.id;
end $$;
select app.offer('public.ledgra_decide_approval(uuid, text, text)', 'authenticated');

select app.announce('public.ledgra_approval_requests', 'public.ledgra_goods_receipts', 'public.ledgra_vendor_credits',
  'public.ledgra_payment_runs');

-- ---------------------------------------------------------------- orders and their bills

-- An order whose bill is voided or thrown away can be billed again.
create function app.free_purchase_order() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_purchase_orders set linked_bill_id = null where linked_bill_id = old.id;
  return null;
end $$;
create trigger free_purchase_order after delete on public.ledgra_bills for each row execute function app.free_purchase_order();
create trigger free_purchase_order_too after update of status on public.ledgra_bills for each row
  when (new.status = 'void' and old.status <> 'void') execute function app.free_purchase_order();

-- ---------------------------------------------------------------- payment runs

-- Notes that a run's file was taken to the bank.
create function public.ledgra_note_run_exported(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_payment_runs where id = p_id), 'purchases.post');
  update public.ledgra_payment_runs set exported_at = now() where id = p_id;
end $$;
select app.offer('public.ledgra_note_run_exported(uuid)', 'authenticated');
