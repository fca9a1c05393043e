-- Saudi social insurance has rates of its own, for citizens and for everyone else.
alter table public.ledgra_tax_tables
  drop constraint ledgra_tax_tables_country_check, drop constraint ledgra_tax_tables_kind_check, drop constraint kind_of_its_country,
  add constraint kind_of_its_country check (kind = any (case country
    when 'US' then '{federal_income,fica_ss,fica_medicare,state_income}'::text[]
    when 'SA' then '{gosi_employee,gosi_employer,gosi_employer_foreign}'
    when 'IN' then '{federal_income}' when 'UK' then '{federal_income}' else '{}' end));

-- After a month with a bonus, income tax may come back.
alter table public.ledgra_pay_run_lines drop constraint ledgra_pay_run_lines_federal_tax_check;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_earlier_pays(p_company_id uuid, p_country text, p_from date, p_to date, p_before date) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_object_agg(employee_id, to_jsonb(s) - 'employee_id'), '{}') from (
      select l.employee_id, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax,
        sum(1.0 / case r.pay_frequency when 'weekly' then 52 when 'biweekly' then 26 when 'semimonthly' then 24 else 12 end) as share_of_year
      from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
      where r.company_id = p_company_id and r.country = p_country and r.payment_date between p_from and p_to and r.pay_period_start < p_before
      group by l.employee_id
    ) s);
end $$;

select app.offer('public.ledgra_earlier_pays(uuid,text,date,date,date)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
