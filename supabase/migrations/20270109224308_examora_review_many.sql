-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_review_many(p_result_ids uuid[]) returns table (id uuid)
language plpgsql set search_path = '' as $$
begin
  foreach id in array p_result_ids loop
    perform public.examora_review(id);
    return next;
  end loop;
end $$;

select app.offer('public.examora_review_many(uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
