-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
    r.target_close_date, coalesce(r.currency, 'USD'), coalesce(r.notes, ''), coalesce(r.details, '{}')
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

create or replace function public.capitra_enroll(p_rule_id uuid, p_investors uuid[]) returns int
language plpgsql set search_path = '' as $$
declare v_found uuid[];
begin
  select coalesce(array_agg(i.id), '{}') into v_found
  from public.capitra_investors i join public.rules r on r.workspace_id = i.workspace_id and r.app = 'capitra/sequences'
  where r.id = p_rule_id and i.id = any (p_investors[:500]) and i.deleted_at is null and i.passed_on is null
    and trim(i.email) <> '' and i.workspace_id = any (app.my_workspaces('editor'));
  return app.begin_rule(p_rule_id, v_found);
end $$;

select app.offer('public.capitra_enroll(uuid,uuid[])', 'authenticated');

create or replace function public.settle_rule_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_run public.rule_runs;
  v_rule public.rules;
  v_kind app.rule_kinds;
  v_status text := case when p_move ->> 'next' is null then 'completed' else 'active' end;
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
  v_is_here boolean;
begin
  -- The rule first, as whoever switches it off has it first and then its runs.
  select * into v_rule from public.rules where id = (select rule_id from public.rule_runs where id = p_run_id) for no key update;
  select * into v_run from public.rule_runs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into strict v_kind from app.rule_kinds where app = v_rule.app;
  if not exists (
    select from public.workspace_members where workspace_id = v_run.workspace_id and user_id = v_run.author_id and role <> 'guest')
  then
    if v_rule.written_by is distinct from v_run.author_id then
      -- Somebody else answers for the rule, but not for what was begun in another's name.
      update public.rule_runs set status = 'ended', error = 'Whoever this was done for has left.' where id = v_run.id;
    else
      update public.rules set is_active = false,
        problem = 'Whoever wrote this rule has left. Look at it and switch it on: it then acts in your name.' where id = v_rule.id;
      perform app.tell_of_rule(v_rule.id);
    end if;
    return;
  end if;

  perform app.act_as(v_run.author_id);
  execute format('select exists (select from %s where id = $1)', v_kind.record_table) into v_is_here using v_run.record_id;
  if v_is_here and v_error is null and p_act ? 'action' then
    begin
      perform app.follow_rule(v_run.chain_id, v_run.round, v_rule.name);
      execute format('select %s($1, $2, $3, $4)', v_kind.act)
      using v_run.record_id, p_act ->> 'action', coalesce(p_act -> 'settings', '{}'), v_run.details;
    exception
      when sqlstate 'PT429' then
        -- Too many letters for now: this step is done later.
        p_move := jsonb_build_object('next', p_act ->> 'id', 'state', 'paused');
        v_status := 'active';
        v_due := now() + interval '1 hour';
      when others then v_error := sqlerrm;
    end;
    perform app.follow_rule();
  end if;
  perform app.act_as(null);
  if not v_is_here then
    -- Deleted meanwhile, or never for its author's eyes. Then nothing of it may stay: that it met the conditions tells what it holds.
    update public.rule_runs set status = 'ended' where id = v_run.id and step is not null;
    delete from public.rule_runs where id = v_run.id and step is null;
    return;
  end if;
  if v_error is not null and p_move ->> 'state' <> 'retrying' then v_status := 'failed'; end if;

  update public.rule_runs set step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end,
    tries = case p_move ->> 'state' when 'retrying' then tries + 1 else 0 end, due_at = v_due, error = v_error, status = v_status
  where id = v_run.id and status = 'active';
  update public.rules set run_count = run_count + (v_run.step is null)::int, last_run_at = now(),
    problem = case v_status when 'failed' then v_error when 'completed' then null else problem end
  where id = v_rule.id;
  if v_status = 'active' and v_due > now() then
    perform public.schedule_work('rule', jsonb_build_object('run_id', v_run.id, 'lane', v_run.record_id), v_due);
  elsif v_status = 'failed' and v_rule.problem is distinct from v_error then
    perform app.tell_of_rule(v_rule.id);
  end if;
  delete from public.rule_runs where rule_id = v_rule.id and created_at < now() - interval '90 days' and status <> 'active';
end $$;

select app.offer('public.settle_rule_run(uuid,text,jsonb,jsonb)', 'service_role');

create or replace function app.begin_rule(p_rule_id uuid, p_record_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not exists (select from public.rules where id = p_rule_id and is_active) then
    raise exception 'Switch it on first.' using errcode = 'PT422';
  end if;
  with begun as (
    insert into public.rule_runs (workspace_id, rule_id, record_id, steps, author_id, chain_id, round)
    select r.workspace_id, r.id, record, r.steps, auth.uid(), app.rule_chain(), 1
    from public.rules r cross join (select distinct unnest(p_record_ids) as record) chosen
    where r.id = p_rule_id
      and not exists (select from public.rule_runs where rule_id = r.id and record_id = record and status = 'active')
    on conflict (chain_id, rule_id, record_id) do nothing
    returning id, record_id
  )
  select count(public.schedule_work('rule', jsonb_build_object('run_id', id, 'lane', record_id))) into v_count from begun;
  return v_count;
end $$;
set check_function_bodies = on;
-- End of the functions.
