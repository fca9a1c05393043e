-- Whoever recorded a holder's wish, which the holder never typed themselves, leaves the decision to somebody else.
create or replace function app.guard_exercise() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.created_by = auth.uid() and not old.company_id = any (app.my_managed_companies()) then
    raise exception 'You recorded this request yourself: someone else has to approve it.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.sign_decision() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.status <> 'pending' and new.decided_at is null then
    new.decided_at := now();
    new.decided_by := auth.uid();
  end if;
  return new;
end $$;

-- An exercise has the day on which it was asked for, and the value of that day, whenever it is approved. Whoever records
-- a holder's wish says when that was.
-- The value that an exercise is taxed by, and the warnings before a valuation runs out, follow the same choice.
create or replace function app.price_exercise() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := (select app.people_day(workspace_id) from public.sharewick_companies where id = new.company_id);
begin
  new.exercise_date := least(new.exercise_date, v_today);
  select g.strike_price, coalesce(
    (select v.fmv_per_share from app.valuation_on(g.company_id, new.exercise_date) v),
    nullif(g.current_fmv, 0), g.grant_date_fmv, 0)
  into new.strike_price_at_request, new.fmv_at_request
  from public.sharewick_option_grants g where g.id = new.grant_id and g.company_id = new.company_id;
  return new;
end $$;

-- A holder asks for an exercise of their own options. Whoever decides is told.
create or replace function public.sharewick_ask_for_exercise(
  p_grant_id uuid, p_shares bigint, p_payment_method text, p_email text
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_grant public.sharewick_option_grants;
  v_request uuid;
begin
  select * into v_grant from public.sharewick_option_grants where id = p_grant_id;
  insert into public.sharewick_exercise_requests (company_id, grant_id, shares, payment_method, requested_by_email)
  values (v_grant.company_id, p_grant_id, p_shares, p_payment_method, p_email) returning id into v_request;
  insert into public.sharewick_notifications
    (company_id, type, title, message, severity, related_entity_type, related_entity_id, action_url)
  values (v_grant.company_id, 'exercise', v_grant.recipient_name || ' asks for an exercise',
    replace(to_char(p_shares, 'FM999,999,999,999'), ',', e'\u202f') || ' options wait for a decision.',
    'info', 'grant', p_grant_id, '#view=grants/exercises');
  return v_request;
end $$;
select app.offer('public.sharewick_ask_for_exercise(uuid,bigint,text,text)', 'service_role');
