-- Writes the cells that someone changed, all or none; those of others stay. A cell without an amount is emptied.
create or replace function public.ledgra_save_budget_cells(p_budget_id uuid, p_cells jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := (select company_id from public.ledgra_budgets where id = p_budget_id);
begin
  if v_company is null then raise exception 'This budget no longer exists.' using errcode = 'PT404'; end if;
  perform app.require_finance(v_company, 'reports.edit');
  delete from public.ledgra_budget_lines l using jsonb_to_recordset(p_cells) as c (account_id uuid, period int, amount numeric)
  where l.budget_id = p_budget_id and l.account_id = c.account_id and l.period = c.period and c.amount is null;
  insert into public.ledgra_budget_lines (company_id, budget_id, account_id, period, amount)
  select v_company, p_budget_id, account_id, period, amount
  from jsonb_to_recordset(p_cells) as c (account_id uuid, period int, amount numeric) where amount is not null
  on conflict (budget_id, account_id, period) do update set amount = excluded.amount;
  update public.ledgra_budgets set updated_at = now() where id = p_budget_id;
end $$;
select app.offer('public.ledgra_save_budget_cells(uuid,jsonb)', 'authenticated');

-- What each income and cost account was planned to bring in the budget's year, and what it did.
create or replace function public.ledgra_budget_variance(p_budget_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v public.ledgra_budgets;
begin
  select * into v from public.ledgra_budgets where id = p_budget_id;
  if v.id is null then raise exception 'This budget no longer exists.' using errcode = 'PT404'; end if;
  perform app.require_reports(v.company_id);
  return (
    select coalesce(jsonb_agg(r), '[]') from (
      select a.id as "accountId", a.code, a.name, a.account_type as type, coalesce(b.amount, 0) as budget,
        coalesce(case a.account_type when 'revenue' then s.credit - s.debit else s.debit - s.credit end, 0) as actual
      from public.ledgra_accounts a
      left join app.ledger_sums(v.company_id, make_date(v.fiscal_year, 1, 1), make_date(v.fiscal_year, 12, 31)) s on s.account_id = a.id
      left join (select account_id, sum(amount) as amount from public.ledgra_budget_lines where budget_id = p_budget_id group by 1) b
        on b.account_id = a.id
      where a.company_id = v.company_id and a.account_type in ('revenue', 'expense')
        and (s.account_id is not null or b.account_id is not null)) r);
end $$;
select app.offer('public.ledgra_budget_variance(uuid)', 'authenticated');
