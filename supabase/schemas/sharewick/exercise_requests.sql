create or replace function app.sign_decision() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.status <> 'pending' and new.decided_at is null then
    new.decided_at := now();
    new.decided_by := auth.uid();
  end if;
  return new;
end $$;

-- The value that an exercise is taxed by, and the warnings before a valuation runs out, follow the
-- same choice.
create or replace function app.price_exercise() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  select g.strike_price, coalesce(
    (select v.fmv_per_share from app.valuation_on(g.company_id, current_date) v),
    nullif(g.current_fmv, 0), g.grant_date_fmv, 0)
  into new.strike_price_at_request, new.fmv_at_request
  from public.sharewick_option_grants g where g.id = new.grant_id and g.company_id = new.company_id;
  return new;
end $$;
