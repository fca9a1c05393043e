-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.capitra_note_money() returns trigger language plpgsql set search_path = '' as $$
begin
  if coalesce(old.amount, new.amount) is null then return null; end if;
  update public.capitra_investors set committed_total = null, wired_total = null
  where id in (old.investor_id, new.investor_id) and workspace_id in (old.workspace_id, new.workspace_id);
  return null;
end $$;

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
  select i.workspace_id, v_id, i.name, firm, title, email, phone, i.type, warmth, thesis_fit_score,
    -- Amounts of another currency would say something else here.
    case when own.currency = former.currency then i.check_size_min end, case when own.currency = former.currency then i.check_size_max end,
    sector_focus, stage_focus, portfolio_companies, intro_source, last_contact_date, tags, i.notes, owner_id,
    -- The rest of it is of their money in the round before.
    case when i.details ? 'legalEntity' then jsonb_build_object('legalEntity', i.details -> 'legalEntity') else '{}' end
  from public.capitra_investors i
  join public.capitra_rounds former on former.id = i.round_id and former.workspace_id = i.workspace_id
  join public.capitra_rounds own on own.id = v_id
  where i.id = any (p_investors) and i.workspace_id = p_workspace_id and i.deleted_at is null;
  return v_id;
end $$;

select app.offer('public.begin_capitra_round(uuid,jsonb,uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
