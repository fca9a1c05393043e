-- What people were granted at stays on record as it was.
create or replace function app.keep_used_valuation() returns trigger language plpgsql set search_path = '' as $$
begin
  if (tg_op = 'DELETE' or (new.company_id, new.fmv_per_share, new.valuation_date) is distinct from (old.company_id, old.fmv_per_share, old.valuation_date))
    and not old.company_id = any (app.my_managed_companies()) and exists (
      select from public.sharewick_option_grants where company_id = old.company_id and grant_date >= old.valuation_date
        and coalesce(nullif(grant_date_fmv, 0), current_fmv) = old.fmv_per_share)
  then
    raise exception 'Grants rest on this valuation. Only workspace admins can change or delete it.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

-- The daily look ends when nothing is left that could run out, so a new date begins it again.
create or replace function app.plan_valuation_look() returns void language sql set search_path = '' as $$
  select public.schedule_work('valuation-expiry', '{}', current_date + interval '1 day', (current_date + 1)::text)
  where exists (select from public.sharewick_valuations where expiry_date > current_date)
$$;

create or replace function app.watch_valuation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('valuation-expiry');
  return null;
end $$;

-- A superseded valuation can't be the one that the company uses.
create or replace function app.retire_valuation() returns trigger language plpgsql set search_path = '' as $$
begin
  new.is_active := false;
  return new;
end $$;

-- What a share is worth on a day: the valuation that the company chose, or else the latest.
create or replace function app.valuation_on(p_company_id uuid, p_day date) returns setof public.sharewick_valuations
language sql stable set search_path = '' as $$
  select * from public.sharewick_valuations
  where company_id = p_company_id and status = 'active' and valuation_date <= p_day
  order by is_active desc, valuation_date desc, created_at desc limit 1
$$;

create or replace function public.sharewick_set_active_valuation(p_valuation_id uuid) returns void
language plpgsql set search_path = '' as $$
declare v_company uuid;
begin
  select company_id into v_company from public.sharewick_valuations where id = p_valuation_id;
  -- Two people who choose at once do so one after the other.
  perform pg_advisory_xact_lock(hashtextextended('active valuation ' || v_company, 0));
  update public.sharewick_valuations set is_active = false
  where company_id = v_company and is_active and id <> p_valuation_id;
  update public.sharewick_valuations set is_active = true, status = 'active' where id = p_valuation_id;
  if not found then
    raise exception 'This valuation is gone, or is not yours to change.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.sharewick_set_active_valuation(uuid)', 'authenticated');

create or replace function public.sharewick_recalculate_fmv(p_company_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_run uuid;
  v_value numeric;
  v_count int;
begin
  if not public.may_use_company(p_company_id, 'people', true) then
    raise exception 'You may not change the grants of this company.' using errcode = '42501';
  end if;
  -- Nobody changes a grant between the reading of its old value and the writing of the new one.
  perform from public.sharewick_option_grants where company_id = p_company_id order by id for update;
  select fmv_per_share into v_value from app.valuation_on(p_company_id, current_date);
  if v_value is null then raise exception 'There is no valuation in use. Record one first.'; end if;

  insert into public.sharewick_fmv_runs (company_id, fmv_per_share) values (p_company_id, v_value)
  returning id into v_run;
  insert into public.sharewick_fmv_run_grants (run_id, grant_id, company_id, old_fmv)
  select v_run, g.id, p_company_id, g.current_fmv
  from public.sharewick_preview_fmv(p_company_id) p join public.sharewick_option_grants g on g.id = p.grant_id;
  -- A grant's cost rests on its value when granted, which older grants keep only as the current one.
  update public.sharewick_option_grants g
  set grant_date_fmv = coalesce(nullif(g.grant_date_fmv, 0), g.current_fmv), current_fmv = v_value
  from public.sharewick_fmv_run_grants r where r.run_id = v_run and g.id = r.grant_id;
  get diagnostics v_count = row_count;
  update public.sharewick_fmv_runs set grants_updated = v_count where id = v_run;
  return v_count;
end $$;
select app.offer('public.sharewick_recalculate_fmv(uuid)', 'authenticated');

-- Gives the grants of a run their former value, once. A value that was entered since then stays.
create or replace function public.sharewick_roll_back_fmv(p_run_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.sharewick_fmv_runs;
  v_count int;
begin
  select * into v_run from public.sharewick_fmv_runs where id = p_run_id for update;
  if v_run.id is null or not public.may_use_company(v_run.company_id, 'people', true) then
    raise exception 'This recalculation is gone, or is not yours to undo.' using errcode = '42501';
  end if;
  if v_run.rolled_back_at is not null then
    raise exception 'This recalculation was rolled back already.' using errcode = 'PT409';
  end if;
  update public.sharewick_option_grants g set current_fmv = r.old_fmv
  from public.sharewick_fmv_run_grants r
  where r.run_id = p_run_id and g.id = r.grant_id and g.current_fmv = v_run.fmv_per_share;
  get diagnostics v_count = row_count;
  if v_count = 0 then
    raise exception 'These grants have newer values by now. Roll back the later recalculation first.'
      using errcode = 'PT409';
  end if;
  update public.sharewick_fmv_runs
  set rolled_back_at = now(), rolled_back_by = auth.uid(), rolled_back_count = v_count where id = p_run_id;
  return v_count;
end $$;
select app.offer('public.sharewick_roll_back_fmv(uuid)', 'authenticated');
