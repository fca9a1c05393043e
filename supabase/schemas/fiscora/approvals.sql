-- The rule an amount falls under: the highest threshold, then the narrowest range. src/lib/trade/approvals.ts
-- follows it on screen.
create or replace function app.approval_rule(p_company_id uuid, p_type text, p_amount numeric) returns public.ledgra_approval_rules
language sql stable security definer set search_path = '' as $$
  select * from public.ledgra_approval_rules
  where company_id = p_company_id and is_active and document_type = p_type and cardinality(approver_ids) > 0
    and p_amount >= min_amount and (max_amount is null or p_amount <= max_amount)
  order by min_amount desc, max_amount - min_amount nulls last, id limit 1
$$;

-- Those whom a rule names and who still have a place here: what waited for somebody who left would wait for ever.
create or replace function app.approvers_here(r public.ledgra_approval_rules) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(a.id order by a.n), '{}')
  from unnest(r.approver_ids) with ordinality a (id, n) join public.ledgra_companies c on c.id = r.company_id
  where exists (select from public.workspace_members where workspace_id = c.workspace_id and user_id = a.id and role <> 'guest')
    or exists (select from public.ledgra_members where company_id = c.id and user_id = a.id)
$$;

-- What waits for somebody who leaves goes on to the others. Where nobody else is left to agree, it is put up anew.
create or replace function app.pass_over_approver(p_workspace_id uuid, p_user_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.ledgra_approval_requests r set
    approver_ids = case when is_alone then approver_ids else array_remove(approver_ids, p_user_id) end,
    status = case when is_alone then 'cancelled' else r.status end,
    completed_at = case when is_alone then now() end
  from (
    select q.id, not exists (
      select from unnest(q.approver_ids) a where a <> p_user_id and not q.decisions @> jsonb_build_array(jsonb_build_object('user_id', a))) as is_alone
    from public.ledgra_approval_requests q join public.ledgra_companies c on c.id = q.company_id join public.workspaces w on w.id = c.workspace_id
    where w.id = p_workspace_id and q.status = 'pending' and p_user_id = any (q.approver_ids)
      and not q.decisions @> jsonb_build_array(jsonb_build_object('user_id', p_user_id))
  ) waiting where waiting.id = r.id
$$;

-- Why a document can't be posted yet, or null. An administrator passes, and the log says so. For every kind
-- of document that rules know: app.approval_refusal(company, 'expense', id, amount in the company's currency).
create or replace function app.approval_refusal(p_company_id uuid, p_type text, p_id uuid, p_amount numeric) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_status text;
begin
  if (app.approval_rule(p_company_id, p_type, p_amount)).id is null then return null; end if;
  select status into v_status from public.ledgra_approval_requests
  where document_id = p_id and document_type = p_type order by created_at desc limit 1;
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

create or replace function app.show_approval() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_purchase_orders set approval_status = new.status where id = new.document_id;
  return null;
end $$;

create or replace function app.tell_of_approval() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_what constant text := replace(new.document_type, '_', ' ');
begin
  if new.status = 'pending' then
    perform app.tell_finance(new.company_id, 'approval.requested', jsonb_build_object('id', new.id, 'document_id', new.document_id,
      'text', format('A %s waits for an approval.', v_what)));
  elsif new.document_type = 'bill' then
    perform app.tell_finance(new.company_id, 'bill.approved', jsonb_build_object('id', new.document_id,
      'text', format('Bill %s was approved.', (select bill_number from public.ledgra_bills where id = new.document_id))));
  end if;
  return null;
end $$;

-- Puts a draft up for approval. Nobody approves what they wrote, or put up themselves.
create or replace function public.ledgra_ask_for_approval(p_kind text, p_id uuid) returns setof public.ledgra_approval_requests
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
  v_approvers := app.approvers_here(v_rule);
  if v_rule.id is null then
    raise exception 'No approval required.' using errcode = 'PT409';
  elsif v_approvers = '{}' then
    raise exception 'Whoever approves “%” has left. Ask an administrator to post it, or to add an approver.', v_rule.name using errcode = 'PT409';
  end if;
  v_approvers := array_remove(v_approvers, auth.uid());
  if v_approvers = '{}' then
    raise exception 'You are the only approver of “%”, so someone else has to put this up.', v_rule.name using errcode = 'PT409';
  end if;
  v_approvers := array_remove(v_approvers, (d ->> 'created_by')::uuid);
  if v_approvers = '{}' then
    raise exception 'Whoever wrote this is the only approver of “%”. Ask an administrator to post it, or to add an approver.', v_rule.name
      using errcode = 'PT409';
  end if;
  select id into v_request from public.ledgra_approval_requests
  where document_id = p_id and document_type = p_kind and status in ('pending', 'approved');
  if v_request is null then
    insert into public.ledgra_approval_requests (company_id, rule_id, document_type, document_id, amount, approver_ids, mode)
    values (v_company, v_rule.id, p_kind, p_id, v_amount, v_approvers, v_rule.mode) returning id into v_request;
  end if;
  return query select * from public.ledgra_approval_requests where id = v_request;
end $$;
select app.offer('public.ledgra_ask_for_approval(text,uuid)', 'authenticated');

-- The documents that wait, or waited, for the caller's word.
create or replace function app.my_documents_to_approve() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct document_id), '{}') from public.ledgra_approval_requests
  where auth.uid() = any (approver_ids) and company_id = any (app.my_finance_companies())
$$;

-- People know who decides about their expenses, also those who see nobody else of the workspace.
create or replace function app.my_approvers() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct id), '{}') from (
    select unnest(approver_ids) as id from public.ledgra_approval_requests where created_by = auth.uid()
    union all select approved_by from public.ledgra_expenses where submitted_by = auth.uid()) people
$$;

-- Whether it is the caller's turn to decide on a request.
create or replace function app.may_decide(r public.ledgra_approval_requests) returns boolean language sql stable security definer set search_path = '' as $$
  select r.status = 'pending' and r.created_by is distinct from auth.uid() and coalesce(case r.mode
    when 'sequential' then r.approver_ids[r.current_level + 1] = auth.uid()
    else auth.uid() = any (r.approver_ids) and not exists (
      select from jsonb_array_elements(r.decisions) d where (d ->> 'user_id')::uuid = auth.uid()) end, false)
$$;

-- Records what an approver decides, who may have no other place in the books. These are taken first, since the
-- last word on an expense posts it.
create or replace function public.ledgra_decide_approval(p_request_id uuid, p_decision text, p_comment text default null)
returns setof public.ledgra_approval_requests language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_approval_requests;
  v_status text := 'pending';
begin
  select * into r from public.ledgra_approval_requests where id = p_request_id;
  if r.id is null then raise exception 'Request not found' using errcode = 'PT404'; end if;
  perform app.require_finance(r.company_id, case r.document_type when 'expense' then null else 'purchases.view' end);
  perform app.lock_books(r.company_id);
  select * into r from public.ledgra_approval_requests where id = p_request_id for update;
  if p_decision not in ('approved', 'rejected') then
    raise exception 'A request is approved or rejected.' using errcode = '22023';
  elsif not coalesce(app.may_decide(r), false) then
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
select app.offer('public.ledgra_decide_approval(uuid,text,text)', 'authenticated');

-- Asks those whom a rule names. Where none applies, or it names nobody else, an administrator decides.
create or replace function app.put_up(p_company_id uuid, p_type text, p_id uuid, p_amount numeric, p_by uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r constant public.ledgra_approval_rules := app.approval_rule(p_company_id, p_type, p_amount);
  v_approvers constant uuid[] := array_remove(app.approvers_here(r), p_by);
begin
  if r.id is null or v_approvers = '{}' or exists (
    select from public.ledgra_approval_requests where document_id = p_id and document_type = p_type and status in ('pending', 'approved'))
  then return; end if;
  insert into public.ledgra_approval_requests (company_id, rule_id, document_type, document_id, amount, approver_ids, mode, created_by)
  values (p_company_id, r.id, p_type, p_id, p_amount, v_approvers, r.mode, p_by);
end $$;

-- What an approver of a bill or an order agrees to, line by line. Null for other documents.
create or replace function app.what_is_bought(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(to_jsonb(l) order by position) from (
    select position, item_id, description, quantity, unit_price, account_id from public.ledgra_bill_lines where bill_id = p_id
    union all
    select position, item_id, description, quantity, unit_price, account_id from public.ledgra_purchase_order_lines where po_id = p_id) l
$$;

create or replace function app.end_requests(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = coalesce(completed_at, now())
  where document_id = p_id and status in ('pending', 'approved')
$$;

-- Takes the caller's yes. True where that settles it; false where it was one step of a request, which goes on
-- by itself once everyone agreed.
create or replace function app.agree(p_company_id uuid, p_capability text, p_type text, p_id uuid, p_by uuid, p_amount numeric) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_approval_requests;
  v_refusal text;
begin
  select * into r from public.ledgra_approval_requests where document_id = p_id and document_type = p_type and status = 'pending';
  if r.id is not null and app.may_decide(r) then
    perform public.ledgra_decide_approval(r.id, 'approved');
    return false;
  end if;
  perform app.require_decider(p_company_id, p_capability, p_type, p_id, p_by);
  v_refusal := app.approval_refusal(p_company_id, p_type, p_id, p_amount);
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409', detail = 'approval'; end if;
  return true;
end $$;

-- The last word of the approvers takes effect at once, or is refused with the reason.
create or replace function app.follow_decision() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.document_type = 'expense' then
    if new.status = 'approved' then
      perform app.approve_expense(new.document_id);
    else
      perform app.reject_expense(new.document_id, coalesce(new.decisions -> -1 ->> 'comment', 'Not approved'));
    end if;
  elsif new.status = 'approved' then
    perform app.set_run_status(r, 'approved') from public.ledgra_reimbursement_runs r where r.id = new.document_id and r.status = 'draft';
  end if;
  return null;
end $$;

create or replace function app.require_approval() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_refusal constant text := app.approval_refusal(new.company_id, tg_argv[0], new.id,
    app.approval_amount(new.company_id, new.currency, new.exchange_rate, new.total));
begin
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409', detail = 'approval'; end if;
  return new;
end $$;

-- What was agreed to is this supplier and this amount.
create or replace function app.end_approval() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.is_merging() then return null; end if;
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = coalesce(completed_at, now())
  where document_id = old.id and status in ('pending', 'approved');
  return null;
end $$;

-- What an amount in another currency is worth where approvals are asked for. Whoever writes a paper types its rate, and may
-- type or change the company's too. So the dearest of the last month's rates counts, and the latest of a service or of an
-- administrator; while there is none, what the two currencies are roughly worth.
create or replace function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(case when p_currency = c.base_currency then p_total else greatest(p_total / p_rate, p_total / known.rate, p_total / lately.rate,
    p_total / lately.vouched, case when lately.vouched is null
      then p_total * app.rough_rate(c.base_currency) / app.rough_rate(p_currency) end) end, app.booked_digits(c.base_currency))
  from public.ledgra_companies c
  cross join lateral (select case when p_currency <> c.base_currency then app.exchange_rate(c.id, p_currency, current_date) end as rate) known
  cross join lateral (
    select min(rate) filter (where rate_date > current_date - 31) as rate,
      (array_agg(vouched_rate order by rate_date desc, vouched_rate) filter (where vouched_rate is not null))[1] as vouched
    from public.ledgra_fx_rates r
    where r.base_currency = c.base_currency and r.quote_currency = p_currency and (r.company_id is null or r.company_id = c.id)
  ) lately
  where c.id = p_company_id
$$;

-- Whether anyone but the caller could agree in this company, who isn't one of those it is about either. Whom an admin appointed
-- to pay in HR approves pay runs without a place in the books.
create or replace function app.others_may_approve(p_company_id uuid, p_capability text, variadic p_but uuid[] default '{}') returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.ledgra_companies c
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id <> auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
    left join public.ledgra_roles r on r.id = m.role_id
    where c.id = p_company_id and w.user_id <> all (p_but)
      and (app.role_rank(w.role) >= 3 or app.finance_role_allows(m.role, r.permissions, p_capability)
        or p_capability = 'payroll.approve' and app.role_rank(w.role) > 0 and exists (
          select from public.crewden_roles h where h.workspace_id = w.workspace_id and h.user_id = w.user_id and h.sees_pay)))
$$;
