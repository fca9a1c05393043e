-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.capitra_rename_company() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.capitra_rounds set details = details || jsonb_build_object('company', new.name)
  where workspace_id = new.id and status = 'active' and details ->> 'company' = old.name;
  return null;
end $$;

create or replace function app.approvers_here(r public.ledgra_approval_rules) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(a.id order by a.n), '{}')
  from unnest(r.approver_ids) with ordinality a (id, n) join public.ledgra_companies c on c.id = r.company_id
  where exists (select from public.workspace_members where workspace_id = c.workspace_id and user_id = a.id and role <> 'guest')
    or exists (select from public.ledgra_members where company_id = c.id and user_id = a.id)
$$;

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

create or replace function app.follow_finance_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op <> 'INSERT' then
    delete from public.ledgra_members f using public.ledgra_companies c
    where c.id = f.company_id and c.workspace_id = old.workspace_id and f.user_id = old.user_id;
    perform app.pass_over_approver(old.workspace_id, old.user_id);
  else
    update public.ledgra_members f set user_id = new.user_id
    from public.ledgra_companies c, auth.users u
    where c.id = f.company_id and c.workspace_id = new.workspace_id and f.user_id is null
      and u.id = new.user_id and f.email = lower(u.email);
  end if;
  return null;
end $$;

create or replace function app.end_asked_steps() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_run_id uuid;
begin
  if tg_op = 'UPDATE' and app.role_rank(new.role) >= 2 or not exists (select from public.workspaces where id = old.workspace_id) then return null; end if;
  for v_run_id in
    update public.inkseal_workflow_step_results set status = 'failed', output = app.person_label(old.user_id) || ' left before deciding'
    where workspace_id = old.workspace_id and approver_id = old.user_id and status = 'pending' and waits_for = 'approval' returning run_id
  loop
    perform app.wake_paused_run(v_run_id);
  end loop;
  return null;
end $$;

create or replace function app.pactora_rename_company() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.pactora_parties p set company = new.name
  from public.pactora_contracts c
  where c.id = p.contract_id and c.workspace_id = new.id and c.status in ('draft', 'negotiation') and p.role = 'our_company'
    and p.company = old.name and not exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed');
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger end_asked_steps after delete or update of role on public.workspace_members for each row
  execute function app.end_asked_steps();
create trigger rename_in_rounds after update of name on public.workspaces for each row
  when (new.name <> old.name) execute function app.capitra_rename_company();
create trigger rename_in_contracts after update of name on public.workspaces for each row
  when (new.name <> old.name) execute function app.pactora_rename_company();
