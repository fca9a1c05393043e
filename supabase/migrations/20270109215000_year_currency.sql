-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.pactora_tell_of_left_approvers(uuid);

create or replace function public.begin_capitra_round(p_workspace_id uuid, p_round jsonb, p_investors uuid[] default '{}') returns uuid
language plpgsql set search_path = '' as $$
declare v_id uuid;
begin
  perform set_config('app.is_quiet', 'on', true);
  insert into public.capitra_rounds (
    workspace_id, name, type, status, target_amount, pre_money_valuation, post_money_valuation, min_check_size, max_check_size,
    start_date, target_close_date, currency, notes, details)
  select p_workspace_id, r.name, coalesce(r.type, ''), 'active', coalesce(r.target_amount, 0), r.pre_money_valuation,
    r.post_money_valuation, r.min_check_size, r.max_check_size, coalesce(r.start_date, app.workspace_day(p_workspace_id)),
    r.target_close_date, coalesce(r.currency, app.company_currency(p_workspace_id), 'USD'), coalesce(r.notes, ''), coalesce(r.details, '{}')
  from jsonb_populate_record(null::public.capitra_rounds, p_round) r
  returning id into v_id;
  insert into public.capitra_investors (
    workspace_id, round_id, name, firm, title, email, phone, type, warmth, thesis_fit_score, check_size_min, check_size_max,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, notes, owner_id, details)
  select workspace_id, v_id, name, firm, title, email, phone, type, warmth, thesis_fit_score, check_size_min, check_size_max,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, notes, owner_id,
    -- The rest of it is of their money in the round before.
    case when details ? 'legalEntity' then jsonb_build_object('legalEntity', details -> 'legalEntity') else '{}' end
  from public.capitra_investors
  where id = any (p_investors) and workspace_id = p_workspace_id and deleted_at is null;
  return v_id;
end $$;

select app.offer('public.begin_capitra_round(uuid,jsonb,uuid[])', 'authenticated');

create or replace function app.tell_of_left_approver() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v app.approval_kinds;
  v_asked record;
  v_admins constant uuid[] := array(
    select user_id from public.workspace_members where workspace_id = old.workspace_id and role in ('owner', 'admin') and user_id <> old.user_id);
begin
  if tg_op = 'UPDATE' and new.role <> 'guest' or not exists (select from public.workspaces where id = old.workspace_id) then return null; end if;
  for v in select * from app.approval_kinds loop
    for v_asked in execute format('select %1$I as record_id, array_agg(distinct requested_by) as askers from public.%2$I a
      join public.%3$I r on r.id = a.%1$I and r.workspace_id = $1 where approver_id = $2 and a.status in (''pending'', ''waiting'') group by 1',
      v.record_column, v.approvals, v.records) using old.workspace_id, old.user_id
    loop
      perform app.tell_of_request(v, app.approved_record(v, v_asked.record_id), 'approver_left', v_admins || v_asked.askers,
        '“%s” waits for somebody who has left', 'Ask somebody else for the approval.', false);
    end loop;
  end loop;
  return null;
end $$;

create or replace function app.examora_end_place() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or new.role = 'guest' then
    delete from public.examora_team_members where workspace_id = old.workspace_id and user_id = old.user_id;
  end if;
  return null;
end $$;

create or replace function public.pactora_morning(p_workspace_id uuid, p_since date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_since constant date := coalesce(p_since, v_today - 1);
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  update public.pactora_contracts set status = 'active', former_end = null
  where workspace_id = p_workspace_id and (status = 'signed' and effective_date <= v_today
    or status = 'renewed' and coalesce(former_end, '-infinity') < v_today);
  perform app.pactora_renew_by_itself(p_workspace_id, v_today);
  update public.pactora_contracts set status = 'expired'
  where workspace_id = p_workspace_id and status = 'active' and expiration_date < v_today and not auto_renew;

  perform app.pactora_remind_of_dates(p_workspace_id, v_since, v_today);
  perform app.pactora_remind_of_obligations(p_workspace_id, v_since, v_today);
  perform app.pactora_remind_of_approvals(p_workspace_id, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expiring_soon', 'expiration_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'renewal_deadline_approaching', 'renewal_notice_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expired', 'expiration_date', v_since, v_today);
  perform app.pactora_start_waiting_rules(p_workspace_id, v_since, v_today);
  perform app.pactora_shorten_log(p_workspace_id);
end $$;

select app.offer('public.pactora_morning(uuid,date)', 'service_role');

create or replace function public.pactora_draw_up(
  p_contract jsonb, p_parties jsonb default '[]', p_template_id uuid default null, p_content jsonb default null
) returns public.pactora_contracts language plpgsql set search_path = '' as $$
declare
  v public.pactora_contracts := jsonb_populate_record(null::public.pactora_contracts, p_contract);
  v_content jsonb := p_content;
begin
  insert into public.pactora_contracts (id, workspace_id, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields,
    value, currency, effective_date, expiration_date, notice_period_days, renewal_notice_date, auto_renew, renewal_terms, jurisdiction, governing_law, contract_number)
  values (coalesce(v.id, gen_random_uuid()), v.workspace_id, coalesce(v.owner_id, auth.uid()), v.title, v.description, coalesce(v.contract_type, 'custom'), coalesce(v.status, 'draft'),
    coalesce(v.priority, 'medium'), v.department, coalesce(v.tags, '{}'), coalesce(v.custom_fields, '{}'), v.value, coalesce(v.currency, app.dealwright_currency(v.workspace_id)),
    v.effective_date, v.expiration_date, v.notice_period_days, v.renewal_notice_date, coalesce(v.auto_renew, false), v.renewal_terms,
    v.jurisdiction, v.governing_law, v.contract_number)
  returning * into v;
  insert into public.pactora_parties (contract_id, name, company, email, role, sequence)
  select v.id, trim(p ->> 'name'), nullif(trim(p ->> 'company'), ''), nullif(lower(trim(p ->> 'email')), ''), coalesce(p ->> 'role', 'counterparty'), n
  from jsonb_array_elements(app.list(p_parties)) with ordinality e (p, n) where trim(p ->> 'name') <> '';
  if p_template_id is not null then
    select content into v_content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = p_template_id;
    perform app.pactora_count_use(p_template_id);
  end if;
  if v_content is not null then
    perform public.open_record_text('pactora_contracts', v.id, v_content), app.pactora_seat_parties(v.id);
  end if;
  select * into v from public.pactora_contracts where id = v.id;
  return v;
end $$;

select app.offer('public.pactora_draw_up(jsonb,jsonb,uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger tell_of_left_approver after delete or update of role on public.workspace_members for each row
  execute function app.tell_of_left_approver();
create trigger end_exam_place after delete or update of role on public.workspace_members for each row
  execute function app.examora_end_place();
delete from public.examora_team_members t where not exists (
  select from public.workspace_members where workspace_id = t.workspace_id and user_id = t.user_id and role <> 'guest');
